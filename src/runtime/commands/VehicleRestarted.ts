/** Ends whatever was waiting for an answer when the vehicle restarted behind a link that stayed up. */
export class VehicleRestarted extends Error {}
