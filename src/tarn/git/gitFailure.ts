// What went wrong with git, in words for the user.
import { t } from '@/i18n'
import { ComputerRefused, TarnRpcError, UNSUPPORTED } from '../link/failures'
import { type GitOperation, gitFailureMessage } from '../words/gitFailures'

export function gitFailure(failure: unknown, operation: GitOperation): TarnRpcError {
  // Not git's: this computer is too old to be asked.
  if (failure instanceof TarnRpcError && failure.code === UNSUPPORTED) return failure
  const raw = failure instanceof Error ? failure.message : String(failure ?? '')
  const { known, detail } = gitFailureMessage(raw, operation)
  const Failure = detail ? ComputerRefused : TarnRpcError
  return new Failure([known && t(known), detail].filter(Boolean).join(' '))
}
