// Addresses and checksums, as boards take them and as error messages show them.

export const hex = (value: number): string => `0x${value.toString(16)}`

export const littleEndian = (value: number): number[] => [0, 8, 16, 24].map(shift => (value >>> shift) & 0xff)
