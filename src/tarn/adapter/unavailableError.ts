// The answer to everything that this phone can't ask of the computer.
import { copy } from '../copy'
import { TarnRpcError } from '../link/failures'

export function unavailableError(code?: string): TarnRpcError {
  return new TarnRpcError(copy.unavailable, code)
}
