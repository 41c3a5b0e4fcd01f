// What went wrong with git, in words for the user.
import { t } from '@/i18n'
import { ComputerReportedError, TarnRpcError, UNSUPPORTED } from '../link/failures'
import { type GitOperation, gitFailureMessage } from '../words/gitFailures'

export function gitFailure(gitError: unknown, operation: GitOperation): TarnRpcError {
  // Not git's: this computer is too old to be asked.
  if (gitError instanceof TarnRpcError && gitError.code === UNSUPPORTED) return gitError
  const raw = gitError instanceof Error ? gitError.message : String(gitError ?? '')
  const { known, detail } = gitFailureMessage(raw, operation)
  const Failure = detail ? ComputerReportedError : TarnRpcError
  return new Failure([known && t(known), detail].filter(Boolean).join(' '))
}
