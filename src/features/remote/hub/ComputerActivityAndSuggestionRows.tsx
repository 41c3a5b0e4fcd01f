// Shows recent activity on the computer, and the automations and skills that Tarn suggests based on it.
import { useState } from 'react'
import { View } from 'react-native'
import { useT } from '@/i18n'
import type { ComputerHistoryEntry, ComputerHistorySuggestion } from '@/tarn/methods/remoteControlShapes'
import { combineAccessibilityValues, useAccessibilityValue } from '@/ui/accessibilityValue'
import { ChoiceCard } from '@/ui/choices/ChoiceCard'
import { RowButton } from '@/ui/choices/RowButton'
import { haptics } from '@/ui/haptics'
import { Icon, type IconName } from '@/ui/icons/Icon'
import { BackOrCloseButton } from '@/ui/navigation/BackOrCloseButton'
import { ScrollableSheet } from '@/ui/sheets/ScrollableSheet'
import { AppText } from '@/ui/text/AppText'
import { sizes, space, tabularNums, themedStyles, useColors } from '@/ui/theme/theme'
import { useComputerTime } from '@/ui/time/useComputerTime'
import { formatTimeRange } from './computerStatusTexts'

/**
 * Previews the computer's newest activity and the first suggestion in a card, each row leading to
 * a sheet with the whole list. The parent supplies the data and receives the chosen prompt, while
 * the open sheet and the entry being read are local state. Within the history sheet, list and
 * details replace each other, so going back doesn't close the sheet. Both lists are drawn in the
 * order in which they arrive.
 */
interface ComputerActivityAndSuggestionRowsProps {
  /** Empty if the computer doesn't record its history. */
  history: readonly ComputerHistoryEntry[]
  suggestions: readonly ComputerHistorySuggestion[]
  /**
   * Receives the suggestion's prompt once its sheet has been told to close. ComputerHubScreen puts
   * it into the draft of the start field.
   */
  onSelectSuggestion: (prompt: string) => void
}

/**
 * An empty string counts as missing here, which ?? would let through. With title '' and
 * description 'Wrote a report', the row reads 'Wrote a report'.
 */
const entryTitle = ({ title, description }: ComputerHistoryEntry) => title || description

/**
 * Either list may be empty on its own: its row is then left out and the other one remains.
 * ComputerHubScreen passes an empty history until the history state is 'ready', so a history that
 * isn't ready looks the same as one without entries.
 */
export function ComputerActivityAndSuggestionRows({
  history,
  suggestions,
  onSelectSuggestion,
}: ComputerActivityAndSuggestionRowsProps) {
  const t = useT()
  // A single value instead of two flags. Setting 'suggestions' closes 'history' by itself, and
  // null closes both.
  const [open, setOpen] = useState<'history' | 'suggestions' | null>(null)
  // Builds the press handler for one of the sheets. The outer call happens while rendering, so
  // side effects belong in the inner function.
  const openSheet = (which: 'history' | 'suggestions') => () => {
    haptics.selection()
    setOpen(which)
  }
  const close = () => setOpen(null)
  // Relies on the caller's order: index 0 is treated as the newest entry, and nothing is sorted
  // here.
  const [latestEntry] = history
  const [firstSuggestion] = suggestions
  // Comes after the hooks on purpose, as an earlier return would change how many hooks run between
  // renders. It also avoids an empty card.
  if (!latestEntry && !firstSuggestion) return null
  // The inset adds up what stands left of a SummaryRow's label: horizontal padding, an 18 wide
  // icon and one gap. It has to follow if any of these change in the row.
  return (
    <>
      <ChoiceCard inset={space.xl + 18 + space.lg}>
        {latestEntry && (
          <SummaryRow
            icon="clock"
            label={t('Recent computer activity')}
            detail={entryTitle(latestEntry)}
            onPress={openSheet('history')}
          />
        )}
        {firstSuggestion && (
          <SummaryRow
            icon="sparkle"
            label={t('Activity suggestions')}
            detail={firstSuggestion.title}
            onPress={openSheet('suggestions')}
          />
        )}
      </ChoiceCard>
      <ActivityHistorySheet open={open === 'history'} onClose={close} history={history} />
      <ScrollableSheet
        open={open === 'suggestions'}
        onClose={close}
        title={t('Activity suggestions')}
        maxHeight="80%"
      >
        <ChoiceCard>
          {suggestions.map(({ id, title, explanation, prompt, kind }) => (
            <ActivityDetailRow
              key={id}
              label={title}
              onPress={() => {
                haptics.selection()
                // Closing starts before the prompt is passed on, because the parent then wants to
                // focus a text field, which on Android has to be in the topmost window.
                // ComputerHubScreen also waits for the closing to finish.
                close()
                onSelectSuggestion(prompt)
              }}
              detail={explanation}
              trailing={kind === 'automation' ? t('Automation') : t('Skill')}
            />
          ))}
        </ChoiceCard>
      </ScrollableSheet>
    </>
  )
}

interface ActivityHistorySheetProps {
  open: boolean
  onClose: () => void
  history: readonly ComputerHistoryEntry[]
}

/**
 * Shows either the list or one entry, depending on selectedEntry. An entry without a title gets
 * the general heading, and its description then appears in the body. Application names are joined
 * with ' · ', and an empty application list or description is left out.
 */
function ActivityHistorySheet({ open, onClose, history }: ActivityHistorySheetProps) {
  const t = useT()
  // The list and the details format their time ranges against this same value, so an entry reads
  // alike in both.
  const now = useComputerTime()
  // Keeps the whole entry, not its id. If the history is reloaded while details are shown, they
  // stay as they were when the entry was pressed.
  const [selectedEntry, setSelectedEntry] = useState<ComputerHistoryEntry | null>(null)
  // Used by the sheet and by the close button alike. Without the reset, the sheet would reopen at
  // the last entry, because this component isn't unmounted when it closes.
  const close = () => {
    setSelectedEntry(null)
    onClose()
  }
  return (
    <ScrollableSheet
      open={open}
      onClose={close}
      title={selectedEntry?.title || t('Recent computer activity')}
      maxHeight="80%"
      headerLeft={
        selectedEntry ? (
          <BackOrCloseButton back onPress={() => setSelectedEntry(null)} />
        ) : (
          <BackOrCloseButton onPress={close} />
        )
      }
    >
      {selectedEntry ? (
        <View style={{ gap: space.lg }}>
          <AppText tone="muted" style={tabularNums}>
            {formatTimeRange(selectedEntry.interval, now)}
          </AppText>
          {selectedEntry.applications.length > 0 && (
            <AppText tone="inkSecondary">
              {selectedEntry.applications.map(({ displayName }) => displayName).join(' · ')}
            </AppText>
          )}
          {selectedEntry.description !== '' && <AppText>{selectedEntry.description}</AppText>}
        </View>
      ) : (
        <ChoiceCard>
          {history.map(entry => (
            <ActivityDetailRow
              key={entry.id}
              label={entryTitle(entry)}
              detail={formatTimeRange(entry.interval, now)}
              isTime
              onPress={() => {
                haptics.selection()
                setSelectedEntry(entry)
              }}
            />
          ))}
        </ChoiceCard>
      )}
    </ScrollableSheet>
  )
}

interface SummaryRowProps {
  icon: IconName
  label: string
  detail: string
  onPress: () => void
}

/**
 * The label is announced through aria-label and the detail through the accessibility props. These
 * come in a pair from one hook call: rowProps for the button, valueProps for the visible text.
 */
function SummaryRow({ icon, label, detail, onPress }: SummaryRowProps) {
  const styles = useStyles()
  const accessibility = useAccessibilityValue(detail)
  const { ink, inkHint } = useColors()
  return (
    <RowButton
      role="button"
      aria-label={label}
      {...accessibility.rowProps}
      onPress={onPress}
      style={styles.row}
    >
      <Icon name={icon} size={18} color={ink} />
      <AppText tone="ink" numberOfLines={1} style={styles.label}>
        {label}
      </AppText>
      <AppText
        {...accessibility.valueProps}
        variant="secondary"
        tone="muted"
        numberOfLines={1}
        style={styles.detail}
      >
        {detail}
      </AppText>
      <Icon name="chevronRight" size={sizes.iconSm} color={inkHint} />
    </RowButton>
  )
}

interface ActivityDetailRowProps {
  label: string
  onPress: () => void
  detail: string
  /** The detail is a time. */
  isTime?: boolean
  /**
   * Text at the right edge, such as the kind of a suggestion. History rows leave it undefined and
   * get no text there.
   */
  trailing?: string
}

/**
 * Serves both sheets. With isTime, the detail is muted and uses tabular digits, so that times in
 * neighbouring rows line up.
 */
function ActivityDetailRow({ label, onPress, detail, isTime = false, trailing }: ActivityDetailRowProps) {
  const t = useT()
  const styles = useStyles()
  const { inkHint } = useColors()
  const detailAccessibility = useAccessibilityValue(detail)
  // Runs for an undefined trailing text too, because hooks must be called unconditionally. The
  // result is still passed to combineAccessibilityValues.
  const endAccessibility = useAccessibilityValue(trailing)
  return (
    <RowButton
      role="button"
      aria-label={label}
      {...combineAccessibilityValues(t, detailAccessibility, endAccessibility)}
      onPress={onPress}
      style={styles.row}
    >
      <View style={{ flex: 1, minWidth: 0, gap: space.xxs }}>
        <AppText variant="uiMedium" tone="ink" numberOfLines={1}>
          {label}
        </AppText>
        <AppText
          {...detailAccessibility.valueProps}
          variant="secondary"
          tone={isTime ? 'muted' : 'inkSecondary'}
          numberOfLines={2}
          style={isTime && tabularNums}
        >
          {detail}
        </AppText>
      </View>
      {trailing !== undefined && (
        <AppText {...endAccessibility.valueProps} variant="secondary" tone="muted">
          {trailing}
        </AppText>
      )}
      <Icon name="chevronRight" size={sizes.iconSm} color={inkHint} />
    </RowButton>
  )
}

/**
 * The label may take up to 80% of the width, which leaves room for some of the detail even beside
 * a long label. The minWidth of 0 lets the detail shrink below the width of its text.
 */
const useStyles = themedStyles(() => ({
  // If a row is too narrow for both texts, shorten the detail, not the label.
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
