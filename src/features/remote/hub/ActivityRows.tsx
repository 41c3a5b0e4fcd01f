// What was done at the computer lately, and what Tarn would make of it.
import { useState } from 'react'
import { View } from 'react-native'
import { useT } from '@/i18n'
import type { ComputerHistoryEntry, ComputerHistorySuggestion } from '@/tarn/methods/computerRecords'
import { ChoiceCard } from '@/ui/choices/ChoiceCard'
import { RowButton } from '@/ui/choices/RowButton'
import { haptics } from '@/ui/haptics'
import { Icon, type IconName } from '@/ui/icons/Icon'
import { LeaveButton } from '@/ui/navigation/LeaveButton'
import { PageSheet } from '@/ui/sheets/PageSheet'
import { spokenRow, useSpokenValue } from '@/ui/spokenValue'
import { AppText } from '@/ui/text/AppText'
import { sizes, space, tabularNums, themedStyles, useColors } from '@/ui/theme/theme'
import { useMinute } from '@/ui/time/useMinute'
import { formatTimeRange } from './hubWords'

/**
 * Draws a card with up to two rows, one previewing the first history entry and one the first
 * suggestion, and opens a sheet with the full list when a row is pressed. One state value says
 * which sheet is open, so the two can't be open together. The history sheet swaps its list for the
 * details of a pressed entry and keeps that choice itself. Pressing a suggestion closes its sheet
 * and hands the prompt to the parent, which decides what happens with it.
 */
interface ActivityRowsProps {
  /** Empty while the computer keeps none. */
  history: readonly ComputerHistoryEntry[]
  suggestions: readonly ComputerHistorySuggestion[]
  onSuggestion: (prompt: string) => void
}

/**
 * Uses || rather than ??, so that an empty title also falls back: title '' with description
 * 'Edited notes' gives 'Edited notes'.
 */
const nameOf = ({ title, description }: ComputerHistoryEntry) => title || description

export function ActivityRows({ history, suggestions, onSuggestion }: ActivityRowsProps) {
  const t = useT()
  const [open, setOpen] = useState<'history' | 'suggestions' | null>(null)
  // Returns a handler instead of acting at once. show('history') runs during render, while the
  // haptics and the state change wait for the press.
  const show = (which: 'history' | 'suggestions') => () => {
    haptics.selection()
    setOpen(which)
  }
  const close = () => setOpen(null)
  // Takes the first element as the latest, so the caller must pass the newest entry first. An
  // empty list gives undefined, which hides the row.
  const [latest] = history
  const [idea] = suggestions
  // Has to stay below the hooks, because React needs the same hook calls on each render. Without
  // entries and suggestions, the sheets aren't rendered either.
  if (!latest && !idea) return null
  // The card's inset is the row's left padding, plus the icon's 18, plus the gap: the place where
  // an Entry's label starts. Change it together with the row style and the icon size.
  return (
    <>
      <ChoiceCard inset={space.xl + 18 + space.lg}>
        {latest && (
          <Entry
            icon="clock"
            label={t('Recent computer activity')}
            detail={nameOf(latest)}
            onPress={show('history')}
          />
        )}
        {idea && (
          <Entry
            icon="sparkle"
            label={t('Activity suggestions')}
            detail={idea.title}
            onPress={show('suggestions')}
          />
        )}
      </ChoiceCard>
      <ActivitySheet open={open === 'history'} onClose={close} history={history} />
      <PageSheet
        open={open === 'suggestions'}
        onClose={close}
        title={t('Activity suggestions')}
        maxHeight="80%"
      >
        <ChoiceCard>
          {suggestions.map(({ id, title, explanation, prompt, kind }) => (
            <Line
              key={id}
              label={title}
              onPress={() => {
                haptics.selection()
                close()
                // Passes on the prompt, not the title or explanation that the user saw in the row.
                onSuggestion(prompt)
              }}
              detail={explanation}
              end={kind === 'automation' ? t('Automation') : t('Skill')}
            />
          ))}
        </ChoiceCard>
      </PageSheet>
    </>
  )
}

interface ActivitySheetProps {
  open: boolean
  onClose: () => void
  history: readonly ComputerHistoryEntry[]
}

/**
 * Stays mounted while closed, since the parent toggles just the open prop. Its state therefore
 * outlives a closing and has to be reset by hand.
 */
function ActivitySheet({ open, onClose, history }: ActivitySheetProps) {
  const t = useT()
  const now = useMinute()
  // Holds the entry itself instead of its id, so the details stay on screen even if a newer
  // history no longer contains it.
  const [chosen, choose] = useState<ComputerHistoryEntry | null>(null)
  // Clears the choice first, so that the next opening starts with the list. The back button clears
  // the choice too, but leaves the sheet open.
  const close = () => {
    choose(null)
    onClose()
  }
  return (
    <PageSheet
      open={open}
      onClose={close}
      title={chosen?.title || t('Recent computer activity')}
      maxHeight="80%"
      headerLeft={
        chosen ? <LeaveButton back onPress={() => choose(null)} /> : <LeaveButton onPress={close} />
      }
    >
      {chosen ? (
        <View style={{ gap: space.lg }}>
          <AppText tone="muted" style={tabularNums}>
            {formatTimeRange(chosen.interval, now)}
          </AppText>
          {chosen.applications.length > 0 && (
            <AppText tone="inkSecondary">
              {chosen.applications.map(({ displayName }) => displayName).join(' · ')}
            </AppText>
          )}
          {chosen.description !== '' && <AppText>{chosen.description}</AppText>}
        </View>
      ) : (
        <ChoiceCard>
          {history.map(entry => (
            <Line
              key={entry.id}
              label={nameOf(entry)}
              detail={formatTimeRange(entry.interval, now)}
              isTime
              onPress={() => {
                haptics.selection()
                choose(entry)
              }}
            />
          ))}
        </ChoiceCard>
      )}
    </PageSheet>
  )
}

interface EntryProps {
  icon: IconName
  label: string
  detail: string
  onPress: () => void
}

function Entry({ icon, label, detail, onPress }: EntryProps) {
  const styles = useStyles()
  // Supplies two sets of props for the same detail: one is spread on the row, the other on the
  // text that shows it. The row's label itself doesn't contain the detail.
  const spoken = useSpokenValue(detail)
  const { ink, inkHint } = useColors()
  return (
    <RowButton role="button" aria-label={label} {...spoken.row} onPress={onPress} style={styles.row}>
      <Icon name={icon} size={18} color={ink} />
      <AppText tone="ink" numberOfLines={1} style={styles.label}>
        {label}
      </AppText>
      <AppText {...spoken.value} variant="secondary" tone="muted" numberOfLines={1} style={styles.detail}>
        {detail}
      </AppText>
      <Icon name="chevronRight" size={sizes.iconSm} color={inkHint} />
    </RowButton>
  )
}

interface LineProps {
  label: string
  onPress: () => void
  detail: string
  /** The detail is a time. */
  isTime?: boolean
  /**
   * Leaving it undefined omits the text at the end of the row.
   */
  end?: string
}

function Line({ label, onPress, detail, isTime = false, end }: LineProps) {
  const t = useT()
  const styles = useStyles()
  const { inkHint } = useColors()
  const spokenDetail = useSpokenValue(detail)
  // Called even if there is no end text, since a hook can't depend on a condition.
  const spokenEnd = useSpokenValue(end)
  return (
    <RowButton
      role="button"
      aria-label={label}
      {...spokenRow(t, spokenDetail, spokenEnd)}
      onPress={onPress}
      style={styles.row}
    >
      <View style={{ flex: 1, minWidth: 0, gap: space.xxs }}>
        <AppText variant="uiMedium" tone="ink" numberOfLines={1}>
          {label}
        </AppText>
        <AppText
          {...spokenDetail.value}
          variant="secondary"
          tone={isTime ? 'muted' : 'inkSecondary'}
          numberOfLines={2}
          style={isTime && tabularNums}
        >
          {detail}
        </AppText>
      </View>
      {end !== undefined && (
        <AppText {...spokenEnd.value} variant="secondary" tone="muted">
          {end}
        </AppText>
      )}
      <Icon name="chevronRight" size={sizes.iconSm} color={inkHint} />
    </RowButton>
  )
}

/**
 * Entry and Line share the row style. It sets a minimum height, not a fixed one, so a Line whose
 * detail wraps to two lines can grow.
 */
const useStyles = themedStyles(() => ({
  // Where both don't fit, the detail is cut and the label isn't.
  label: { flexShrink: 0, maxWidth: '80%' },
  detail: { flex: 1, minWidth: 0, textAlign: 'right' },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.lg,
    minHeight: sizes.row,
    paddingHorizontal: space.xl,
    paddingVertical: space.md,
  },
}))
