// Advice shown beside a parameter or a preset. One list serves every definition that it is about.

type Notes = readonly string[]

/**
 * A single sentence is still a list, because the notes field of a definition takes an array of
 * strings.
 */
export const RC_ENDPOINT_NOTES: Notes = [
  "After changing an endpoint, repeat the live range check of the receiver.",
]

/**
 * The sentence about the reboot is only text. The flag rebootRequired comes from the reboot field
 * of a definition, so a row needs that field as well if the program is to know about it.
 */
export const RC_MAP_NOTES: Notes = [
  "Changing RCMAP_* requires a reboot before the new mapping is fully applied.",
  "After changing RC mapping, repeat RC endpoint capture before flight.",
]

/** What each setting of a serial port asks for. Rovers and submarines have shorter ones. */
export const SERIAL_PORT_NOTES = {
  protocol: [
    "Changing a serial port protocol usually requires a reboot before the new port role is fully applied.",
    "After changing a port role, reconnect the peripheral and verify telemetry before flight.",
  ],
  baud: ["Baud-rate changes should be matched to the connected peripheral before reconnecting."],
  options: [
    "Serial options expose board-level UART behavior such as half-duplex, inversion, and DMA quirks.",
    "Change these only when the connected receiver, VTX, or peripheral explicitly needs a specific option combination.",
  ],
  flowControl: ["Only enable RTS/CTS flow control if the connected peripheral and wiring support it."],
} as const

/**
 * Has the same four keys as SERIAL_PORT_NOTES, so a definition can take either set by the same
 * key. No common type ties the two together: a key added to one has to be added to the other by
 * hand.
 */
export const SHORT_SERIAL_PORT_NOTES = {
  protocol: ["Reboot required after changing a serial protocol assignment."],
  baud: ["Baud is a coded value (for example 115 = 115200)."],
  options: ["Advanced UART option bitmask; leave at 0 unless a peripheral needs inversion/half-duplex."],
  flowControl: ["RTS/CTS hardware flow control; most peripherals use 0 (disabled)."],
} as const

export const GPS_TYPE_NOTES: Notes = ["After changing the driver, reconnect and wait for a position fix."]

/**
 * Kept apart from the notes on the driver because the risk is a different one: here values stored
 * in the receiver itself can be lost, and setting the parameter back doesn't by itself restore
 * them.
 */
export const GPS_AUTO_CONFIG_NOTES: Notes = [
  "Automatic configuration can overwrite settings made in the receiver by hand.",
  "Reboot after a change, then check that the receiver still finds its position.",
]

export const GPS_REDUNDANCY_NOTES: Notes = [
  "This matters only with two GPS receivers.",
  "Check which of the two is in use before relying on the other.",
]

export const GPS_RATE_NOTES: Notes = [
  "Higher rates take more of the serial port and of the processor.",
  "Raise the rate only if the receiver can keep it up without gaps.",
]

/**
 * The two sentences belong together. A mask of 0 leaves the choice to the module and needs no GPS
 * bit; as soon as one constellation is chosen, the GPS bit has to be set too.
 */
export const GNSS_CONSTELLATION_NOTES: Notes = [
  "GPS is required for a fix — leave it checked whenever you enable any constellation.",
  "Selecting more constellations than the receiver can track concurrently can reduce update rate; leave the mask at 0 to keep the module at its own default unless you have a reason to restrict it.",
]

export const VTX_ENABLE_NOTES: Notes = [
  "Enable this only when the transmitter's control wire is connected and its port assigned.",
  "Check channel, power and pit mode on the bench.",
]

export const VTX_FREQUENCY_NOTES: Notes = [
  "Choose a frequency that is legal where you fly.",
  "Confirm on the bench that the transmitter really changed.",
]

export const VTX_POWER_NOTES: Notes = [
  "Keep the power low on the bench: the transmitter heats up without airflow.",
  "Compare the level you asked for with the one the transmitter reports.",
]

/**
 * In VTX_OPTION_BIT_NAMES pit mode takes bits 0 to 2 and unlocking bit 3, which are worth 1, 2, 4
 * and 8 in the mask. A value of 9 thus sets pit mode and unlocks.
 */
export const VTX_OPTIONS_NOTES: Notes = [
  "This is an advanced bitmask; most transmitters work without it.",
  "Check pit mode and unlocking on the bench before flight.",
]

export const OSD_TYPE_NOTES: Notes = [
  "Match this to the way the picture reaches your goggles.",
  "A new backend usually needs a reboot.",
]

export const OSD_SWITCH_NOTES: Notes = [
  "Assign a switch channel only when you use more than one screen.",
  "Flip through the screens on the bench before flight.",
]

/**
 * Two backends in OSD_TYPE_NAMES are about this, 3 for MSP and 5 for MSP DisplayPort. Choosing one
 * of them is only half of the setup, as the serial port has its own settings.
 */
export const MSP_OSD_NOTES: Notes = [
  "MSP and DisplayPort overlays depend on a matching serial-port role and baud rate on the linked UART.",
  "Check the display on the bench after a change.",
]

/**
 * Hiding goes through the enable flag and not through the coordinates, so an element comes back
 * where it was.
 */
export const OSD_ELEMENT_NOTES: Notes = [
  "OSD element placement is measured in character cells on the active video format. Confirm the layout in goggles or on a bench display before flight.",
  "Set the matching enable flag to 0 to hide the element entirely; the X/Y coordinates remain for when it is re-enabled.",
]

export const LOG_BACKEND_NOTES: Notes = [
  "File suits most boards, FPV freestyle builds included.",
  "After a change, record a short log and check that it can be opened.",
]

export const LOG_BITMASK_NOTES: Notes = [
  "The firmware's own default is a safe choice.",
  "Some analysis needs certain bits, such as raw IMU data for filter tuning.",
]

export const LOG_FILE_NOTES: Notes = [
  "These options control when logs are written and how the SD card is managed. Keep at least a few free megabytes available so a flight is never lost to a full card.",
  "After a change, check that the next flight leaves a log.",
]

/**
 * The position of the switch at the moment of disarming decides: high keeps the new gains, off
 * drops them. The order of the steps in the second sentence therefore matters and must survive any
 * rewording.
 */
export const AUTOTUNE_NOTES: Notes = [
  "AUTOTUNE refines the rate-controller PIDs in the air. Assign an RC aux switch to the AutoTune function (or select the AUTOTUNE flight mode), then fly in AltHold and engage it — the copter twitches each selected axis for a few minutes per axis.",
  "To SAVE the tuned gains keep the AutoTune switch HIGH and land + disarm. To discard, switch AutoTune off before disarming. Always save a known-good tuning snapshot first and start over open space.",
]

export const BATTERY_MONITOR_NOTES: Notes = [
  "A new monitor source usually needs a reboot.",
  "Afterwards compare the reported voltage with a meter.",
]

export const BATTERY_CAPACITY_NOTES: Notes = [
  "Enter the capacity printed on the pack.",
  "Check after a flight that the remaining percentage agrees with what the charger puts back.",
]

/**
 * Zero means off here, whereas in the constellation mask it means the module's default. The
 * meaning of zero belongs to each parameter, so don't attach this list to one where zero is an
 * ordinary value.
 */
export const BATTERY_THRESHOLD_NOTES: Notes = [
  "Set this to zero only if you intentionally want to disable that threshold-based trigger.",
  "Check the battery telemetry and the cell count before relying on a limit.",
]

/**
 * Concerns arming only. The limits that act in flight have BATTERY_THRESHOLD_NOTES, and switching
 * off one kind leaves the other as it is.
 */
export const BATTERY_ARMING_NOTES: Notes = [
  "This keeps the vehicle from being armed with a drained pack.",
  "Zero switches this pre-arm check off.",
]

export const BATTERY_VOLTAGE_SOURCE_NOTES: Notes = [
  "Sag-compensated voltage suits flight: it ignores the dip under load.",
  "Raw voltage is easier to follow on the bench.",
]

/**
 * The value has to lie between two others. If the receiver falls to 950 on radio loss and the
 * stick's lowest throttle is 1000, then 975 works; 940 would miss the loss, and 1010 would start
 * the failsafe with the stick down.
 */
export const THROTTLE_FAILSAFE_NOTES: Notes = [
  "Set this slightly above the receiver PWM value seen during radio-loss failsafe, then verify it on the bench.",
  "Keep it below the lowest throttle of the stick, or the failsafe starts in normal flight.",
]

export const MODE_CHANNEL_NOTES: Notes = [
  "Set this to the channel of your mode switch.",
  "After a change, go through all switch positions again and watch the mode.",
]

export const RSSI_TYPE_NOTES: Notes = [
  "Enable this only when the receiver reports its signal strength.",
  "Carry the transmitter away from the vehicle and watch the value fall.",
]

/**
 * Goes with type 2, "RC Channel PWM", in RSSI_TYPE_NAMES. With the other types the signal strength
 * takes another path and the channel has no part in it.
 */
export const RSSI_CHANNEL_NOTES: Notes = [
  "This applies only when signal strength arrives on an RC channel of its own.",
  "Match the low and high values to what the receiver sends.",
]

export const RC_LINK_NOTES: Notes = [
  "These are advanced link settings; the defaults suit nearly every receiver.",
  "After a change, check stick input and the radio failsafe again.",
]

export const FAILSAFE_ADVANCED_NOTES: Notes = [
  "This changes how long a failsafe waits or what it does.",
  "After a change, check the pre-arm messages and test the failsafe with the propellers off.",
]

/**
 * The two sentences pull in opposite directions and describe a lower and an upper bound, so
 * neither should be shown without the other.
 */
export const DISARM_DELAY_NOTES: Notes = [
  "Long enough that the motors don't stop while you wait for take-off.",
  "Short enough that a landed vehicle doesn't stay armed.",
]

export const NOTIFY_LED_NOTES: Notes = [
  "The LED type must match what is wired to the board.",
  "Check the colours on the bench after a change.",
]

export const NOTIFY_BUZZER_NOTES: Notes = [
  "Enable only buzzers that are connected.",
  "Keep at least one alert that you can hear from a distance.",
]

export const BASIC_TUNING_NOTES: Notes = [
  "Change these a little at a time, with a backup of settings that fly well.",
  "For the controller gains behind them, switch to Expert mode.",
]

/**
 * Rates and expo shape what the stick asks for, while the gains in PID_TUNING_NOTES shape how the
 * vehicle follows. Keep the lists apart, or a user may try to cure a wobble with expo.
 */
export const RATE_TUNING_NOTES: Notes = [
  "Adjust rates and expo a little at a time.",
  "Rates and expo change how the sticks feel, not how well the vehicle holds its attitude.",
]

export const PID_TUNING_NOTES: Notes = [
  "Change gains in small steps, and save a snapshot first.",
  "Keep roll and pitch close to each other unless the frame is clearly longer one way.",
]

/**
 * Zero breaks the trend of the first sentence: going from 40 to 20 filters more, but going on to 0
 * can switch the filter off and let all the noise through.
 */
export const FILTER_TUNING_NOTES: Notes = [
  "Lower frequencies pass less noise but delay the controller.",
  "Treat zero values carefully because some ArduPilot filter parameters use zero to disable that specific filter path.",
]

export const PRESET_PREREQUISITE_NOTES: Notes = [
  "Finish receiver, output, failsafe, and power setup before applying a tuning preset.",
  "Apply one preset family at a time and do a short test flight before stacking more changes.",
]

/**
 * Promises a snapshot, so attach this list only to presets whose application really takes one
 * first. The same goes for STARTER_FRAME_PRESET_CAUTIONS.
 */
export const FLIGHT_FEEL_PRESET_CAUTIONS: Notes = [
  "These presets adjust angle-mode stick feel and yaw handling only; they do not retune the underlying rate controller.",
  "A pre-apply snapshot is captured automatically so you can roll back to the previous known-good setup if needed.",
]

export const ACRO_RATE_PRESET_CAUTIONS: Notes = [
  "These presets change acro stick sensitivity only; they do not change PID/controller gains.",
  "Start with the balanced preset unless you already know you want either a softer or more aggressive rate profile.",
]

/**
 * The order is frame first, then motors, calibration and tuning, because a new frame changes the
 * motor mixing on which the later steps build.
 */
export const STARTER_FRAME_PRESET_CAUTIONS: Notes = [
  "Changing the frame class/type reconfigures motor mixing and takes effect after a reboot.",
  "This only selects the airframe — finish ESC/motor setup, calibrations, and tuning afterward.",
  "A pre-apply snapshot is captured automatically so you can roll back to the previous setup if needed.",
]
