// The error for everything that this phone can't request from the computer.
import { copy } from '../copy'
import { TarnRpcError } from '../link/failures'

export function unavailableError(code?: string): TarnRpcError {
  return new TarnRpcError(copy.unavailable, code)
}
