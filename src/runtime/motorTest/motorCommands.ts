// What a motor test says to the vehicle. A motor is named by its place in the test order (motorTestOrder.ts).
import type { CommandOptions, SendCommand } from "../../contracts/services"
import { MAV_CMD, MOTOR_TEST_ORDER, MOTOR_TEST_THROTTLE_TYPE } from "../../protocol/enumerations"

const ONE_MOTOR = 1

/** Completes when the vehicle has taken the command. A throttle of 0 stops the motor. */
export async function driveMotor(
  send: SendCommand,
  sequence: number,
  throttlePercent: number,
  durationSeconds: number,
  options: CommandOptions = {},
): Promise<void> {
  const { PERCENT } = MOTOR_TEST_THROTTLE_TYPE
  await send(
    MAV_CMD.DO_MOTOR_TEST,
    [sequence, PERCENT, throttlePercent, durationSeconds, ONE_MOTOR, MOTOR_TEST_ORDER.DEFAULT, 0],
    // The answer to a start must not pass for the answer to the stop that follows it.
    { ...options, waitForAck: true, ownAck: true, refuseAtOnce: true },
  )
}

/** All stops leave at once. True when the vehicle has accepted as many as were sent. */
export async function stopMotors(send: SendCommand, sequences: readonly number[]): Promise<boolean> {
  const answers = await Promise.allSettled(
    sequences.map(sequence => driveMotor(send, sequence, 0, 0, { requireFinalAck: true })),
  )
  return answers.every(({ status }) => status === "fulfilled")
}
