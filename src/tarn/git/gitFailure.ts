// Turns git errors into messages for the user.
import { t } from '@/i18n'
import { ComputerReportedError, TarnRpcError, UNSUPPORTED } from '../link/requestErrors'
import { type GitOperation, gitFailureMessage } from '../words/gitFailureMessages'

export function gitFailure(gitError: unknown, operation: GitOperation): TarnRpcError {
  // These aren't git errors: the computer didn't respond, or its version of Tarn is too old for the request.
  if (gitError instanceof TarnRpcError && (gitError.delivery !== 'refused' || gitError.code === UNSUPPORTED))
    return gitError
  const raw = gitError instanceof Error ? gitError.message : String(gitError ?? '')
  const { known: explanation, detail } = gitFailureMessage(raw, operation)
  const Failure = detail ? ComputerReportedError : TarnRpcError
  return new Failure([explanation && t(explanation), detail].filter(Boolean).join(' '))
}
