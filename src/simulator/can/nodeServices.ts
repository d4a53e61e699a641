// What a simulated CAN device answers to each kind of request.
import type { CompleteDroneCanTransfer, NodeStatus, ParamGetSetResponse } from "../../contracts/droneCan"
import { decodeGetSetRequest, encodeGetSetResponse } from "../../protocol/droneCan/parameters"
import {
  DRONECAN_SERVICE,
  encodeBeginFirmwareUpdateResponse,
  encodeExecuteOpcodeResponse,
  encodeGetNodeInfoResponse,
  encodeRestartNodeResponse,
} from "../../protocol/droneCan/payloads"
import { canEmptyValue } from "../../protocol/droneCan/values"
import type { SimulatedCanNode, SimulatedCanParameter } from "./canNodes"

/** Nothing for a service that the device doesn't have. */
export function answerService(
  node: SimulatedCanNode,
  { typeId, payload }: CompleteDroneCanTransfer,
  uptimeSec: number,
): Uint8Array | undefined {
  // Gives the payload alone; the bus wraps it in a transfer to the asker. One that gets undefined
  // sends nothing, so the request seems to be lost.
  switch (typeId) {
    case DRONECAN_SERVICE.GET_NODE_INFO:
      return nodeInfo(node, uptimeSec)
    case DRONECAN_SERVICE.PARAM_GETSET:
      return encodeGetSetResponse(getOrSet(node, payload))
    case DRONECAN_SERVICE.EXECUTE_OPCODE:
      // Success without further work: a written value is in the node record already.
      return encodeExecuteOpcodeResponse(0, true)
    case DRONECAN_SERVICE.RESTART_NODE:
      return encodeRestartNodeResponse(true)
    case DRONECAN_SERVICE.BEGIN_FIRMWARE_UPDATE:
      // Only accepts the update. The bus creates the FirmwareUpdate itself, right after this
      // answer, and that sends the first file request.
      return encodeBeginFirmwareUpdateResponse(0)
    default:
      return undefined
  }
}

/**
 * Used for the broadcast and for the node info, so both tell the same health and mode at a given
 * moment.
 */
export function statusOf({ health, mode }: SimulatedCanNode, uptimeSec: number): NodeStatus {
  return { uptimeSec, health, mode, subMode: 0, vendorSpecificStatusCode: 0 }
}

function nodeInfo(node: SimulatedCanNode, uptimeSec: number): Uint8Array {
  const { swMajor, swMinor, vcsCommit, hwMajor, hwMinor, uniqueId, name } = node
  return encodeGetNodeInfoResponse({
    status: statusOf(node, uptimeSec),
    softwareVersion: { major: swMajor, minor: swMinor, optionalFieldFlags: 0, vcsCommit, imageCrc: 0n },
    hardwareVersion: {
      major: hwMajor,
      minor: hwMinor,
      uniqueId,
      certificateOfAuthenticity: new Uint8Array(),
    },
    name,
  })
}

/** A value with a name is written; everything else reads, by index. */
function getOrSet(node: SimulatedCanNode, payload: Uint8Array): ParamGetSetResponse {
  const request = decodeGetSetRequest(payload)
  // A request that can't be decoded is answered like one for an unknown parameter, instead of not
  // at all.
  if (!request) return describe(undefined)
  const { index, name, value } = request
  // An index past the end gives undefined here, and so an empty answer.
  if (value.tag === "empty" || name === "") return describe(node.params[index])
  // For a write the index plays no part; the name has to match exactly. An unknown name changes
  // nothing and gets the empty answer.
  const parameter = node.params.find(candidate => candidate.name === name)
  // The value is stored as it came, including its type, and the answer below already shows it.
  // That is how the sender sees that the write worked.
  if (parameter) parameter.value = value
  return describe(parameter)
}

/**
 * Without a parameter each field falls back to its empty value. A reader that counts the index up
 * takes this as the end of the list.
 */
function describe(parameter: SimulatedCanParameter | undefined): ParamGetSetResponse {
  const { value = canEmptyValue, default: defaultValue = canEmptyValue } = parameter ?? {}
  const { max: maxValue = canEmptyValue, min: minValue = canEmptyValue, name = "" } = parameter ?? {}
  return { value, defaultValue, maxValue, minValue, name }
}
