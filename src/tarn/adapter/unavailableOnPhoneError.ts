// A general error for whatever the phone can't do or find: "This isn't available on the phone yet."

import { TarnRpcError } from '../link/requestErrors'
import { copy } from '../words/userFacingCopy'

export function unavailableOnPhoneError(): TarnRpcError {
  return new TarnRpcError(copy.unavailable)
}
