// What a motor test says to the vehicle. A motor is named by its place in the test order (motorTestOrder.ts).
import type { CommandOptions, SendCommand } from "../../contracts/services"
import { MAV_CMD, MAV_RESULT, MOTOR_TEST_ORDER, MOTOR_TEST_THROTTLE_TYPE } from "../../protocol/enumerations"

const ONE_MOTOR = 1

/** Completes with the vehicle's result, and fails unless it is a yes. A throttle of 0 stops the motor. */
export async function driveMotor(
  send: SendCommand,
  sequence: number,
  throttlePercent: number,
  durationSeconds: number,
  options: CommandOptions = {},
): Promise<number | undefined> {
  const { PERCENT } = MOTOR_TEST_THROTTLE_TYPE
  const answer = await send(
    MAV_CMD.DO_MOTOR_TEST,
    [sequence, PERCENT, throttlePercent, durationSeconds, ONE_MOTOR, MOTOR_TEST_ORDER.DEFAULT, 0],
    // The answer to a start must not pass for the answer to the stop that follows it.
    {
      ...options,
      waitForAck: true,
      meaning: throttlePercent === 0 ? "stop" : "start",
      refuseAtOnce: true,
    },
  )
  return answer?.result
}

/** "none" as long as any of the stops is unanswered. */
export type StopAnswer = "accepted" | "refused" | "none"

/** All stops leave at once. Only a vehicle that runs no motor test refuses one. */
export async function stopMotors(
  send: SendCommand,
  sequences: readonly number[],
  ackTimeoutMs: number,
): Promise<StopAnswer> {
  const options = { requireFinalAck: true, rejectAckOnFailure: false, ackTimeoutMs }
  const answers = await Promise.allSettled(
    sequences.map(sequence => driveMotor(send, sequence, 0, 0, options)),
  )
  const results = answers.map(answer => (answer.status === "fulfilled" ? answer.value : undefined))
  if (results.some(result => result === undefined || result === MAV_RESULT.TEMPORARILY_REJECTED))
    return "none"
  return results.every(result => result === MAV_RESULT.ACCEPTED) ? "accepted" : "refused"
}
