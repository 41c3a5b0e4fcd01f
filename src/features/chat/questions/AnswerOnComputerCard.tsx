// Replaces a question that this version of the app can't show, for example because Tarn on the computer is newer.
import type { ReactNode } from 'react'
import { useT } from '@/i18n'
import { joinLinesIntoParagraph } from '@/i18n/invisibleCharacters'
import type { QuestionPrompt } from '@/tarn/conversation/conversationTypes'
import { AppText } from '@/ui/text/AppText'
import { QuestionCardFrame, QuestionCardHeading } from './QuestionCardFrame'

export function AnswerOnComputerCard({ prompt, stepper }: { prompt: QuestionPrompt; stepper: ReactNode }) {
  const t = useT()
  return (
    <QuestionCardFrame>
      {stepper}
      <QuestionCardHeading icon="computer" title={t('Answer on your computer')} titleLines={2} />
      {prompt.title && <AppText tone="ink">{joinLinesIntoParagraph(prompt.title)}</AppText>}
      <AppText variant="secondary" tone="inkSecondary">
        {t("Tarn is asking something this app can't show.")}
      </AppText>
    </QuestionCardFrame>
  )
}
