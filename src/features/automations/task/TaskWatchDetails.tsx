// What a task watches, and which changes trigger it.
import type { TaskWatch } from '@tarn/shared/automations/task'
import { View } from 'react-native'
import { openNewChat } from '@/features/shell/chatNavigation'
import { useLanguage, useT } from '@/i18n'
import {
  formatPredicateHuman,
  formatWatchSourceHuman,
  summarizeAutomationWatchHuman,
} from '@/tarn/words/taskWatchDescriptions'
import { haptics } from '@/ui/haptics'
import { SettingsCard, SettingsHeading } from '@/ui/settings/SettingsKit'
import { SettingsRow } from '@/ui/settings/SettingsPage'
import { AppText } from '@/ui/text/AppText'
import { space, themedStyles } from '@/ui/theme/theme'
import { formatTaskPageText } from './taskTexts'

/**
 * Turns a task's watch rule into labeled sentences, and offers a row that opens a new chat with
 * the start of a request to change the rule. Each part appears just when there is something to say
 * about it, while the summary always has a text, if need be a pointer to the computer. Nothing is
 * edited here. This value stands in when the rule has a classifier without a confidence of its
 * own.
 */
const DEFAULT_CONFIDENCE = 0.8
/**
 * Ends in a colon and is left incomplete, so that the wanted change can be written after it.
 */
const CHANGE_RULE_PROMPT = { en: 'Change the routine "{name}": ', zh: '修改定时任务「{name}」：' }

export function TaskWatchDetails({ watch, name }: { watch: TaskWatch; name: string }) {
  const t = useT()
  const language = useLanguage()
  // A source without a description is dropped instead of leaving a gap between the dots. If none
  // has one, this is empty, which hides the list of sources and replaces the summary with the
  // fallback text.
  const sources = watch.sources.flatMap(source => formatWatchSourceHuman(source, language) ?? []).join(' · ')
  // Both parts are optional. A rule without an event filter shows neither conditions nor the two
  // rows about matching.
  const { filter, classify } = watch.eventFilter ?? {}
  const conditions = (filter ?? []).flatMap(each => formatPredicateHuman(each, language) ?? [])
  // Rounding hides floating-point remainders: 0.57 * 100 is 56.99999999999999 and becomes 57. A
  // confidence of 0 is kept as 0%, since `??` replaces just null and undefined.
  const percent = Math.round((classify?.minConfidence ?? DEFAULT_CONFIDENCE) * 100)
  return (
    <>
      <SettingsHeading>{t('Watch trigger')}</SettingsHeading>
      <SettingsCard inset={space.xl}>
        <LabeledText
          label={formatTaskPageText(language, 'summary')}
          value={
            (sources && summarizeAutomationWatchHuman(watch, language)) || t('See details on your computer')
          }
        />
        {sources !== '' && <LabeledText label={formatTaskPageText(language, 'watches')} value={sources} />}
        {conditions.length > 0 && (
          <LabeledText
            label={formatTaskPageText(language, 'onlyWhen')}
            value={conditions.join(formatTaskPageText(language, 'joiner'))}
          />
        )}
        {classify && <LabeledText label={formatTaskPageText(language, 'looksFor')} value={classify.fire} />}
        {classify && (
          <LabeledText
            label={formatTaskPageText(language, 'matching')}
            value={formatTaskPageText(language, 'sureness', { percent })}
          />
        )}
        <SettingsRow
          label={t('Ask Tarn to adjust rule')}
          onPress={() => {
            haptics.selection()
            // The name is filled into the text for the current language, so a task called "News"
            // gives `Change the routine "News": ` in English.
            const setupPrompt = t(CHANGE_RULE_PROMPT, { name })
            openNewChat({ setupAutomation: '1', setupPrompt })
          }}
        />
      </SettingsCard>
    </>
  )
}

/** Long values get lines of their own, so that they aren't cut off. */
function LabeledText({ label, value }: { label: string; value: string }) {
  const styles = useStyles()
  return (
    <View style={styles.fact}>
      <AppText variant="secondary" tone="inkSecondary">
        {label}
      </AppText>
      <AppText tone="ink">{value}</AppText>
    </View>
  )
}

const useStyles = themedStyles(() => ({
  fact: { gap: 2, paddingHorizontal: space.xl, paddingVertical: space.lg },
}))
