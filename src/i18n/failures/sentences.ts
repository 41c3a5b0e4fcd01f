// The sentences that several kinds of failure end in.
import { getLanguage } from '../language'
import { t } from '../translate'

export const stillFinishing = () => t('Tarn is still finishing the last reply. Try again in a moment.')
export const unreachable = () => t("Can't reach your computer. Try again when it's back.")
export const removed = () => t('This phone was removed from your computer.')
export const wentWrong = () => t('Something went wrong on your computer.')

const inTwoLanguages = (english: string, chinese: string) => () =>
  getLanguage() === 'zh' ? chinese : english

export const serviceBusy = () =>
  getLanguage() === 'zh' ? '模型服务暂时过载，请稍后重试。' : t('The service is busy right now.')
export const agentStopped = inTwoLanguages(
  'The agent stopped unexpectedly. Try again.',
  '智能体意外中断，请重试。',
)
export const serviceDropped = inTwoLanguages(
  'The connection to the model service dropped. Try again.',
  '与模型服务的连接已中断，请重试。',
)
