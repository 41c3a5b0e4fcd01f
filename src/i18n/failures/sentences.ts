// The sentences that several kinds of failure end in.
import { t } from '../translate'

/**
 * These are functions, so `t` picks the language when a failure is shown, not when the module
 * loads.
 */
export const stillFinishing = () => t('Tarn is still finishing the last reply. Try again in a moment.')
export const unreachable = () => t("Can't reach your computer. Try again when it's back.")
export const removed = () => t('This phone was removed from your computer.')
export const outdated = () => t('Update Tarn on your computer to use this phone app.')
/**
 * `saidFailure` compares against this sentence to decide whether to show the raw words, so no
 * other failure may share its wording.
 */
export const wentWrong = () => t('Something went wrong on your computer.')
export const phoneFailed = () => t('Something went wrong on this phone. Try again, or reopen Tarn.')

export const serviceBusy = () => t('The service is busy right now.')
export const agentStopped = () => t('The agent stopped unexpectedly. Try again.')
export const serviceDropped = () => t('The connection to the model service dropped. Try again.')
