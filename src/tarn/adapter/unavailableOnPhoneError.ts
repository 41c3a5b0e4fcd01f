// The error for everything that this phone can't request from the computer.

import { TarnRpcError } from '../link/requestErrors'
import { copy } from '../words/userFacingCopy'

export function unavailableOnPhoneError(code?: string): TarnRpcError {
  return new TarnRpcError(copy.unavailable, code)
}
