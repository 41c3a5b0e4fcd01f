// What a task watches, and which changes matter to it.
import type { TaskWatch } from '@tarn/shared/automations/task'
import { View } from 'react-native'
import { openNewChat } from '@/features/shell/navigate'
import { useLanguage, useT } from '@/i18n'
import {
  formatPredicateHuman,
  formatWatchSourceHuman,
  summarizeAutomationWatchHuman,
} from '@/tarn/words/watches'
import { haptics } from '@/ui/haptics'
import { SettingsCard, SettingsHeading } from '@/ui/settings/SettingsKit'
import { SettingsRow } from '@/ui/settings/SettingsPage'
import { AppText } from '@/ui/text/AppText'
import { space, themedStyles } from '@/ui/theme/theme'
import { pageWords } from './taskWords'

/**
 * Describes in words what a task watches, which events count and how sure a match must be. Sources
 * and conditions are first turned into lists of phrases and then joined, so a row is left out when
 * its list is empty. The last row leads to a new chat, where the rule can be changed by asking.
 * This value is used if a classifier sets no minimum confidence.
 */
const USUAL_CONFIDENCE = 0.8
/**
 * The trailing colon leaves room for the user's own words about the change.
 */
const CHANGE_STARTER = { en: 'Change the routine "{name}": ', zh: '修改定时任务「{name}」：' }

export function WatchFacts({ watch, name }: { watch: TaskWatch; name: string }) {
  const t = useT()
  const language = useLanguage()
  // `flatMap` with an empty array skips sources that have no wording. With two sources of which
  // one has none, the text is the other one alone, without a separator. An empty result also makes
  // the summary fall back to the text about the computer.
  const sources = watch.sources.flatMap(source => formatWatchSourceHuman(source, language) ?? []).join(' · ')
  // Falls back to an empty object, so that a watch without an event filter leaves both names
  // undefined.
  const { filter, classify } = watch.eventFilter ?? {}
  // Conditions without a wording are skipped as well, so the row may name fewer than the filter
  // contains.
  const conditions = (filter ?? []).flatMap(each => formatPredicateHuman(each, language) ?? [])
  // A whole number for the sentence: 0.29 * 100 is 28.999999999999996 and is shown as 29. The
  // usual value gives 80, and an explicit 0 stays 0.
  const percent = Math.round((classify?.minConfidence ?? USUAL_CONFIDENCE) * 100)
  return (
    <>
      <SettingsHeading>{t('Watch trigger')}</SettingsHeading>
      <SettingsCard inset={space.xl}>
        <LongFact
          label={pageWords(language, 'summary')}
          value={
            (sources && summarizeAutomationWatchHuman(watch, language)) || t('See details on your computer')
          }
        />
        {sources !== '' && <LongFact label={pageWords(language, 'watches')} value={sources} />}
        {conditions.length > 0 && (
          <LongFact
            label={pageWords(language, 'onlyWhen')}
            value={conditions.join(pageWords(language, 'joiner'))}
          />
        )}
        {classify && <LongFact label={pageWords(language, 'looksFor')} value={classify.fire} />}
        {classify && (
          <LongFact
            label={pageWords(language, 'matching')}
            value={pageWords(language, 'sureness', { percent })}
          />
        )}
        <SettingsRow
          label={t('Ask Tarn to adjust rule')}
          onPress={() => {
            haptics.selection()
            // Filled in on tap, with the task's current name and in the current language.
            const setupPrompt = t(CHANGE_STARTER, { name })
            openNewChat({ setupAutomation: '1', setupPrompt })
          }}
        />
      </SettingsCard>
    </>
  )
}

/** These are sentences, and have to be read whole. */
function LongFact({ label, value }: { label: string; value: string }) {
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
