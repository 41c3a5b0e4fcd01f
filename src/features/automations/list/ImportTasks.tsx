// Offers the scheduled tasks that agents' own command-line tools keep on the computer.
import { StyleSheet, View } from 'react-native'
import { useT } from '@/i18n'
import type { ExternalCliTask } from '@/tarn/methods/automations'
import { externalCliSourceLabel } from '@/tarn/words/tasks'
import { ChoiceCard } from '@/ui/choices/ChoiceCard'
import { RowButton } from '@/ui/choices/RowButton'
import { useStoodStill } from '@/ui/consent/useStoodStill'
import { PillButton } from '@/ui/forms/PillButton'
import { haptics } from '@/ui/haptics'
import { Icon } from '@/ui/icons/Icon'
import { PageSheet } from '@/ui/sheets/PageSheet'
import { spokenRow, useSpokenValue } from '@/ui/spokenValue'
import { AppText } from '@/ui/text/AppText'
import { panel, radii, sizes, space, themedStyles, useColors } from '@/ui/theme/theme'
import type { ExternalTasks } from './useExternalTasks'

export function ImportBanner({ count, onPress }: { count: number; onPress: () => void }) {
  const t = useT()
  const styles = useStyles()
  const { ink } = useColors()
  const found = t('Found {count} external CLI scheduled tasks', { count })
  const spoken = useSpokenValue(found)
  return (
    <View style={styles.banner}>
      <RowButton
        role="button"
        aria-label={t('Import from CLI')}
        {...spoken.row}
        onPress={() => {
          haptics.selection()
          onPress()
        }}
        style={styles.offer}
      >
        <Icon name="terminal" size={sizes.icon} color={ink} />
        <View style={styles.texts}>
          <AppText {...spoken.value} variant="uiMedium" tone="ink">
            {found}
          </AppText>
          <AppText variant="secondary" tone="inkSecondary">
            {t('Import tasks from Claude, Codex, OpenCode, or Gemini into Tarn.')}
          </AppText>
          <AppText variant="secondary" tone="accent" style={styles.way}>
            {t('Import from CLI')}
          </AppText>
        </View>
      </RowButton>
    </View>
  )
}

interface ImportSheetProps {
  open: boolean
  onClose: () => void
  external: ExternalTasks
}

export function ImportSheet({ open, onClose, external }: ImportSheetProps) {
  const t = useT()
  const { found } = external
  return (
    <PageSheet
      open={open}
      onClose={onClose}
      title={t('Import from CLI')}
      maxHeight="78%"
      headerRight={found.length > 0 && <ImportAll {...external} />}
    >
      <AppText variant="secondary" tone="inkSecondary">
        {found.length > 0
          ? t('Import tasks from Claude, Codex, OpenCode, or Gemini into Tarn.')
          : t('No external CLI tasks found.')}
      </AppText>
      {found.length > 0 && <FoundTasks {...external} />}
    </PageSheet>
  )
}

/** A task that is imported runs by itself from then on: one that has only just come wasn't seen. */
const useSeen = (found: readonly ExternalCliTask[]) => useStoodStill(JSON.stringify(found))

function ImportAll({ found, importing, bringIn }: ExternalTasks) {
  const t = useT()
  const isSeen = useSeen(found)
  return (
    <PillButton
      label={t('Import all')}
      busy={importing}
      disabled={!isSeen}
      onPress={() => void bringIn(found)}
    />
  )
}

function FoundTasks({ found, importing, bringIn }: ExternalTasks) {
  const isSeen = useSeen(found)
  return (
    <ChoiceCard>
      {found.map(task => (
        <FoundTask
          key={task.externalId}
          task={task}
          disabled={importing || !isSeen}
          onPress={() => void bringIn([task])}
        />
      ))}
    </ChoiceCard>
  )
}

interface FoundTaskProps {
  task: ExternalCliTask
  disabled: boolean
  onPress: () => void
}

function FoundTask({ task, disabled, onPress }: FoundTaskProps) {
  const t = useT()
  const styles = useStyles()
  const { accent } = useColors()
  const { name, source, scheduleHint, sourcePath } = task
  const tool = externalCliSourceLabel(source) ?? ''
  const detail = scheduleHint || sourcePath
  const spokenTool = useSpokenValue(tool)
  const spokenDetail = useSpokenValue(detail)
  return (
    <RowButton
      role="button"
      aria-label={name}
      {...spokenRow(t, spokenTool, spokenDetail)}
      disabled={disabled}
      onPress={onPress}
      style={[styles.found, disabled && styles.disabled]}
    >
      <View style={styles.texts}>
        <View style={styles.title}>
          <AppText tone="ink" numberOfLines={1} style={styles.name}>
            {name}
          </AppText>
          <AppText {...spokenTool.value} variant="caption" tone="inkSecondary" style={styles.badge}>
            {tool}
          </AppText>
        </View>
        <AppText {...spokenDetail.value} variant="secondary" tone="inkSecondary" numberOfLines={1}>
          {detail}
        </AppText>
      </View>
      <Icon name="add" size={sizes.icon} color={accent} />
    </RowButton>
  )
}

const useStyles = themedStyles(colors => ({
  banner: {
    overflow: 'hidden',
    marginBottom: space.xl,
    ...panel(colors, radii.cardGroup),
    borderWidth: StyleSheet.hairlineWidth,
  },
  offer: { flexDirection: 'row', gap: space.lg, padding: space.xl },
  texts: { flex: 1, minWidth: 0, gap: 2 },
  way: { marginTop: space.xs },
  found: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.lg,
    minHeight: sizes.rowTwo,
    paddingHorizontal: space.xl,
    paddingVertical: 10,
  },
  disabled: { opacity: 0.5 },
  title: { flexDirection: 'row', alignItems: 'center', gap: space.md },
  name: { flexShrink: 1 },
  badge: {
    overflow: 'hidden',
    paddingHorizontal: space.sm,
    borderRadius: radii.inline,
    backgroundColor: colors.fillSecondary,
  },
}))
