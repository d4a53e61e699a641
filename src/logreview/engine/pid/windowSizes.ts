// The FFT windows that a loop can be analysed with. The screen offers them, and the worker takes no others.
export const PID_WINDOW_SIZES: readonly number[] = [64, 128, 256, 512, 1024, 2048, 4096]
