// Definitions of the autopilot's own network: the interface, nine endpoints and nine bridges.

import { wholeNumbers } from "../../basics/numbers"
import type { ParameterOption } from "../../contracts/profiles"
import { type DefinitionRow, type Definitions, definitions } from "../tables/definitions"
import { names } from "../tables/nameTable"
import { DISABLED_ENABLED_NAMES } from "../tables/outputsNames"
import { buildSerialProtocolOptions } from "../tables/serialPorts"

/**
 * Numbers the `NET_P1_` to `NET_P9_` rows. The text of the bridges' `EP` rows spells these ports
 * out as IDs 21–29, so a change here has to be carried over there.
 */
const ENDPOINTS = 9
/**
 * Kept apart from `ENDPOINTS` although both are nine: this one counts the `NET_PASSn_` groups.
 */
const BRIDGES = 9

/**
 * `endpointRows` repeats the values 1 to 4 in its visibility condition. A type added here has to
 * be added there too, or the endpoint's other settings will not match it.
 */
const NETWORK_PORT_TYPE_OPTIONS: readonly ParameterOption[] = [
  { value: 0, label: "Disabled" },
  {
    value: 1,
    label: "UDP client",
    description: "Send to a destination IP:port (broadcast if 255.255.255.255).",
  },
  { value: 2, label: "UDP server", description: "Bind and receive on the local IP:port." },
  { value: 3, label: "TCP client", description: "Connect out to a destination IP:port." },
  { value: 4, label: "TCP server", description: "Listen for connections on the local IP:port." },
]

/**
 * The values are bit positions, not masks, because the row that uses them sets `bits`. Bits 1 and
 * 3 together, CAN1 multicast with bridging, make 2 + 8 = 10.
 */
const NETWORK_OPTION_BITS: readonly ParameterOption[] = [
  { value: 0, label: "PPP Ethernet gateway", description: "Bridge a PPP serial link onto the Ethernet LAN." },
  {
    value: 1,
    label: "CAN1 multicast endpoint",
    description: "Mirror CAN1 traffic onto the network as UDP multicast (for DroneCAN-over-IP tools).",
  },
  {
    value: 2,
    label: "CAN2 multicast endpoint",
    description: "Mirror CAN2 traffic onto the network as UDP multicast.",
  },
  {
    value: 3,
    label: "CAN1 multicast bridged",
    description: "Also re-inject network multicast back onto CAN1.",
  },
  {
    value: 4,
    label: "CAN2 multicast bridged",
    description: "Also re-inject network multicast back onto CAN2.",
  },
  { value: 5, label: "Disable PPP timeout" },
  { value: 6, label: "Disable PPP echo limit" },
  { value: 7, label: "Capture packets to file" },
]

/**
 * Built once when the module loads and shared by the protocol rows of all endpoints, so it must
 * not be changed in place.
 */
const SERIAL_PROTOCOL_OPTIONS = buildSerialProtocolOptions()

/**
 * Spread into a row when more fields are needed; `ipAddressRows` also hands out this very object
 * when no reboot is asked for, so rows can share it.
 */
const OCTET = { range: [0, 255], step: 1 } as const
/**
 * Counted from 0 as in the parameter ids, while the labels add one: `NET_IPADDR0` is shown as byte
 * 1.
 */
const OCTETS = [0, 1, 2, 3]

// biome-ignore format: one definition a line
export function buildNetworkingDefinitions(): Definitions {
  // The three groups merge into one object, where a later key would replace an equal earlier one;
  // the prefixes `NET_Pn_` and `NET_PASSn_` keep them apart. The static address rows carry no
  // visibility condition, so they do not depend on `NET_DHCP`. The MAC address has six bytes and
  // therefore its own list of indexes instead of `OCTETS`.
  return {
    ...definitions("network", [
      ["NET_ENABLE", "Networking", { reboot: true, names: DISABLED_ENABLED_NAMES, notes: ["Reboot after enabling. On boards without native Ethernet, networking runs over PPP — set a SERIALn_PROTOCOL to PPP (48) on the link that carries it."] }, "Enable the onboard IP networking stack (Ethernet or PPP). Presence of this parameter means the firmware supports networking."],
      ["NET_DHCP", "DHCP client", { reboot: true, names: names("0 Disabled (static IP)", "1 Enabled") }, "Request an IP address automatically from a DHCP server on the LAN. Disable to use the static address below."],
      ...ipAddressRows("NET_IPADDR", "Static IP address", true),
      ["NET_NETMASK", "Subnet mask (prefix length)", { range: [0, 32], step: 1, reboot: true }, "Subnet size as a prefix length, NOT dotted-quad: 24 = 255.255.255.0, 16 = 255.255.0.0, 8 = 255.0.0.0."],
      ...ipAddressRows("NET_GWADDR", "Gateway address", false),
      ...ipAddressRows("NET_REMPPP_IP", "Remote PPP peer IP", false),
      ...[0, 1, 2, 3, 4, 5].map((index): DefinitionRow => [`NET_MACADDR${index}`, `MAC address · byte ${index + 1}`, { ...OCTET, reboot: true }, index === 0 ? "Interface MAC address — six octets (0–255 each). Leave default unless your network requires a specific MAC." : `Byte ${index + 1} of 6 of the interface MAC address (0–255).`]),
      ["NET_OPTIONS", "Networking options", { reboot: true, bits: true, options: NETWORK_OPTION_BITS }, "Optional networking features (PPP gateway, CAN-over-UDP multicast bridge, packet capture)."],
      ["NET_PPP_PORT", "PPP serial port", { range: [0, 9], step: 1, reboot: true }, "Serial-manager port index that carries the PPP link on this node."],
      ["NET_PPP_BAUD", "PPP baud rate", { range: [0, 12500000], step: 1, reboot: true }, "Baud rate of the PPP serial link (e.g. 12500000 for a 12.5 Mbaud CAN-adjacent link)."],
    ]),
    ...definitions("network-endpoints", wholeNumbers(1, ENDPOINTS).flatMap(endpointRows)),
    ...definitions("network-passthrough", wholeNumbers(1, BRIDGES).flatMap(bridgeRows)),
  }
}

/** The autopilot keeps an address as four parameters, the most significant octet first. */
function ipAddressRows(prefix: string, title: string, reboot: boolean): DefinitionRow[] {
  return OCTETS.map(index => [
    `${prefix}${index}`,
    `${title} · byte ${index + 1}`,
    reboot ? { ...OCTET, reboot } : OCTET,
    index === 0
      ? `${title} — four octets (0–255 each), most-significant first.`
      : `Byte ${index + 1} of 4 of ${title.toLowerCase()} (0–255).`,
  ])
}

// biome-ignore format: one definition a line
function endpointRows(port: number): DefinitionRow[] {
  const prefix = `NET_P${port}_`
  // Type 0 (Disabled) is the listed type that fails this condition. The prefix ties it to the
  // endpoint's own type, so port 3 looks at `NET_P3_TYPE`.
  const enabled = { visibleWhen: { paramId: `${prefix}TYPE`, in: [1, 2, 3, 4] } }
  // Seven rows a port: type, protocol, four octets and port number. The type row must stay free of
  // `enabled`, or a disabled endpoint could not be switched on again.
  return [
    [`${prefix}TYPE`, `Endpoint ${port} type`, { reboot: true, options: NETWORK_PORT_TYPE_OPTIONS }, `Network serial port ${port}. Client types need a destination IP; server types bind locally.`],
    [`${prefix}PROTOCOL`, `Endpoint ${port} protocol`, { reboot: true, options: SERIAL_PROTOCOL_OPTIONS, ...enabled }, `Protocol carried over network port ${port} (same list as a SERIALn_PROTOCOL).`],
    ...OCTETS.map((index): DefinitionRow => [`${prefix}IP${index}`, `Endpoint ${port} IP · byte ${index + 1}`, { ...OCTET, ...enabled }, `Endpoint ${port}'s IP address. Only needed for CLIENT types (the destination to connect/send to). Leave it 0.0.0.0 for server types — the server binds all interfaces and any client may connect.`]),
    [`${prefix}PORT`, `Endpoint ${port} port`, { range: [0, 65535], step: 1, ...enabled }, `TCP/UDP port number for network port ${port}.`],
  ]
}

// biome-ignore format: one definition a line
function bridgeRows(bridge: number): DefinitionRow[] {
  const prefix = `NET_PASS${bridge}_`
  const label = `Passthrough ${bridge}`
  // Spread into every row of the bridge but the `ENABLE` row itself, which has to stay reachable
  // while the bridge is off.
  const enabled = { visibleWhen: { paramId: `${prefix}ENABLE`, in: [1] } }
  // Mapped once for each setting, so that the two ends stand side by side: EP1, EP2, BAUD1, BAUD2,
  // OPT1, OPT2.
  const ends = [1, 2]
  // A network port's endpoint ID is 20 plus its number: joining port 3 to hardware UART 2 takes
  // EP1 = 23 and EP2 = 2. The options row gives just a lower bound, since it holds a bitmask.
  return [
    [`${prefix}ENABLE`, label, { reboot: true, names: DISABLED_ENABLED_NAMES }, "Bridge two endpoints, pumping bytes both ways (e.g. expose a node UART as a TCP socket on the LAN)."],
    ...ends.map((end): DefinitionRow => [`${prefix}EP${end}`, `${label} · endpoint ${end}`, { range: [0, 59], step: 1, ...enabled }, "Serial-manager endpoint ID: 0–9 = a hardware UART/USB, 21–29 = network port 1–9 (TCP/UDP), 41–59 = a CAN serial-tunnel port."]),
    ...ends.map((end): DefinitionRow => [`${prefix}BAUD${end}`, `${label} · endpoint ${end} baud`, { range: [0, 12500000], step: 1, ...enabled }, `Baud rate for endpoint ${end} (only meaningful when it is a hardware UART).`]),
    ...ends.map((end): DefinitionRow => [`${prefix}OPT${end}`, `${label} · endpoint ${end} options`, { range: [0], step: 1, ...enabled }, `Serial options bitmask for endpoint ${end} (only meaningful when it is a hardware UART).`]),
  ]
}
