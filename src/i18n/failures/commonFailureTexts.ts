// Sentences that describe several kinds of failures.
import { t } from '../translate'

/**
 * Each sentence is a function, not a constant, so that `t` runs at the moment of use and follows a
 * change of language. `detailedFailure` compares whole sentences with `computerErrorText()` to
 * notice that a failure has no better description, so a specific failure must not share that
 * wording.
 */
export const replyStillFinishingText = () =>
  t('Tarn is still finishing the last reply. Try again in a moment.')
export const computerUnreachableText = () => t("Can't reach your computer. Try again when it's back.")
export const phoneUnpairedText = () => t('This phone was removed from your computer.')
export const outdatedDesktopAppText = () => t('Update Tarn on your computer to use this phone app.')
export const computerErrorText = () => t('Something went wrong on your computer.')
export const phoneErrorText = () => t('Something went wrong on this phone. Try again, or reopen Tarn.')

export const serviceBusyText = () => t('The service is busy right now.')
export const agentStoppedText = () => t('The agent stopped unexpectedly. Try again.')
export const serviceDisconnectedText = () => t('The connection to the model service dropped. Try again.')
