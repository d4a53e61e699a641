// A conversation with an assistant, and the review of what it proposes.

import {
  booleanSchema,
  enumSchema,
  listSchema,
  nullableSchema,
  strictObjectSchema,
  stringSchema,
} from "../schema"
import { ArtifactDescriptor } from "./artifacts"
import { ContractError } from "./errors"
import { CredentialReference } from "./identity"
import { ParameterWritePlan } from "./parameters"
import { ReviewHeader } from "./reviews"
import { Identifier, Revision } from "./scalars"

/**
 * Bounds a single message; the number of messages is bounded apart from it, in AssistantState.
 */
export const MessageText = stringSchema(262144)

/**
 * Says only whether a credential is configured, and carries none. The phase is not tied to the
 * error here, so a reader must handle "failed" together with a null error. A null
 * pendingProposalId means that no proposal is waiting.
 */
export const AssistantState = strictObjectSchema({
  conversationId: Identifier,
  revision: Revision,
  provider: Identifier,
  model: stringSchema(256),
  credentialConfigured: booleanSchema(),
  phase: enumSchema(["idle", "streaming", "failed"]),
  messages: listSchema(
    strictObjectSchema({
      id: Identifier,
      role: enumSchema(["user", "assistant", "tool"]),
      text: MessageText,
    }),
    4096,
  ),
  pendingProposalId: nullableSchema(Identifier),
  error: nullableSchema(ContractError),
})

/**
 * The backup is a descriptor and not the content itself; null means that the review names no
 * backup.
 */
export const ProposalReview = strictObjectSchema({
  review: ReviewHeader,
  proposalId: Identifier,
  parameterPlan: ParameterWritePlan,
  backup: nullableSchema(ArtifactDescriptor),
})

/**
 * The credential is a reference by id and purpose, never the secret. The baseUrl is checked here
 * only as bounded text, so code that opens it has to parse it and handle a failure.
 */
export const ProviderSettings = strictObjectSchema({
  providerId: Identifier,
  model: stringSchema(256),
  baseUrl: stringSchema(2048),
  credential: nullableSchema(CredentialReference),
  allowProposals: booleanSchema(),
  rememberCredential: booleanSchema(),
})
