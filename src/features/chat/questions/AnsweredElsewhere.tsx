// Stands for what an agent asks in a way that this app doesn't know: the computer may be newer.
import type { ReactNode } from 'react'
import { useT } from '@/i18n'
import { inOneParagraph } from '@/i18n/visibleText'
import type { QuestionPrompt } from '@/tarn/conversation/types'
import { AppText } from '@/ui/text/AppText'
import { PromptCard, PromptHeading } from './PromptCard'

export function AnsweredElsewhere({ prompt, stepper }: { prompt: QuestionPrompt; stepper: ReactNode }) {
  const t = useT()
  return (
    <PromptCard>
      {stepper}
      <PromptHeading icon="computer" title={t('Answer on your computer')} titleLines={2} />
      {prompt.title && <AppText tone="ink">{inOneParagraph(prompt.title)}</AppText>}
      <AppText variant="secondary" tone="inkSecondary">
        {t("Tarn is asking something this app can't show.")}
      </AppText>
    </PromptCard>
  )
}
