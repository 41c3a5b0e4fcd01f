// What can be done with the picture on the screen, and how it goes.
import { type RefObject, useState } from 'react'
import { ActivityIndicator, Keyboard, Pressable, ScrollView, StyleSheet, View } from 'react-native'
import { RoundButton } from '@/features/composer/controls/RoundButton'
import { useT } from '@/i18n'
import { ASPECT_RATIOS, type ImageEditAction } from '@/tarn/media/edits/imageEdit'
import { PillButton } from '@/ui/forms/PillButton'
import { Icon, type IconName } from '@/ui/icons/Icon'
import { PRESSED } from '@/ui/pressed'
import { AppText } from '@/ui/text/AppText'
import { AppTextInput } from '@/ui/text/AppTextInput'
import { radii, sizes, space, themedStyles, useColors } from '@/ui/theme/theme'

const LONGEST_PROMPT = 2000

interface ImageEditSheetProps {
  /** How many strokes mark what is to change. */
  strokes: number
  busy: boolean
  problem: string | null
  onEdit: (action: ImageEditAction) => void
  onRetry: () => void
  onPaint: () => void
  onSave: () => void
  onShare: () => void
  /** Outlives the sheet, which goes while the user paints. */
  draft: RefObject<string>
}

export function ImageEditSheet(props: ImageEditSheetProps) {
  const { strokes, busy, problem, onEdit, onRetry, onPaint, onSave, onShare, draft } = props
  const t = useT()
  const [choosesRatio, setChoosesRatio] = useState(false)
  const edit = (action: ImageEditAction) => {
    Keyboard.dismiss()
    setChoosesRatio(false)
    onEdit(action)
  }
  return (
    <>
      {busy ? (
        <View role="progressbar" aria-label={t('Applying your edit…')} style={styles.status}>
          <ActivityIndicator size="small" />
          <AppText variant="secondary">{t('Applying your edit…')}</AppText>
        </View>
      ) : problem !== null ? (
        <View role="alert" style={styles.status}>
          <AppText variant="secondary" tone="danger" numberOfLines={2} style={styles.problem}>
            {problem}
          </AppText>
          <PillButton label={t('Retry')} onPress={onRetry} />
        </View>
      ) : (
        strokes > 0 && (
          <AppText variant="secondary" tone="muted" style={styles.note}>
            {t('This edit may also adjust nearby areas.')}
          </AppText>
        )
      )}
      {choosesRatio && (
        <Row>
          {ASPECT_RATIOS.map(aspectRatio => (
            <PillButton
              key={aspectRatio}
              label={aspectRatio}
              spoken={`${t('Resize')} ${aspectRatio}`}
              disabled={busy}
              onPress={() => edit({ kind: 'resize', aspectRatio })}
            />
          ))}
        </Row>
      )}
      <Row>
        <ActionChip icon="edit" label={t('Select area')} count={strokes} disabled={busy} onPress={onPaint} />
        <ActionChip
          icon="edit"
          label={t('Resize')}
          expanded={choosesRatio}
          disabled={busy}
          onPress={() => setChoosesRatio(!choosesRatio)}
        />
        <ActionChip
          icon="sparkle"
          label={t('Remove BG')}
          disabled={busy}
          onPress={() => edit({ kind: 'remove-bg' })}
        />
        <ActionChip icon="inbox" label={t('Save')} onPress={onSave} />
        <ActionChip icon="share" label={t('Share')} onPress={onShare} />
      </Row>
      <PromptRow busy={busy} draft={draft} onSend={prompt => edit({ kind: 'prompt', prompt })} />
    </>
  )
}

function Row({ children }: { children: React.ReactNode }) {
  return (
    <ScrollView
      horizontal
      showsHorizontalScrollIndicator={false}
      keyboardShouldPersistTaps="handled"
      contentContainerStyle={styles.row}
    >
      {children}
    </ScrollView>
  )
}

interface ActionChipProps {
  icon: IconName
  label: string
  /** Shown, and filled with colour, when there are any. */
  count?: number
  /** Given for what opens a row of choices. */
  expanded?: boolean
  disabled?: boolean
  onPress: () => void
}

function ActionChip({ icon, label, count = 0, expanded, disabled = false, onPress }: ActionChipProps) {
  const chips = useChips()
  const { onColor, ink } = useColors()
  const isFilled = count > 0
  return (
    <Pressable
      role="button"
      aria-label={isFilled ? `${label} (${count})` : label}
      aria-expanded={expanded}
      aria-disabled={disabled}
      disabled={disabled}
      onPress={onPress}
      style={({ pressed }) => [
        chips.chip,
        expanded && chips.expanded,
        isFilled && chips.filled,
        disabled && chips.disabled,
        pressed && PRESSED,
      ]}
    >
      <Icon name={icon} size={sizes.iconSm} color={isFilled ? onColor : ink} />
      <AppText variant="secondary" tone={isFilled ? 'onColor' : 'ink'}>
        {label}
      </AppText>
      {isFilled && (
        <View style={chips.badge}>
          <AppText variant="captionMedium" tone="onColor">
            {count}
          </AppText>
        </View>
      )}
    </Pressable>
  )
}

interface PromptRowProps {
  busy: boolean
  draft: RefObject<string>
  onSend: (prompt: string) => void
}

/** Apart from the rest, which stays as it is with each letter. */
function PromptRow({ busy, draft, onSend }: PromptRowProps) {
  const t = useT()
  const chips = useChips()
  const [text, setText] = useState(draft.current)
  const write = (next: string) => {
    draft.current = next
    setText(next)
  }
  const prompt = text.trim()
  const canSend = !busy && prompt !== ''
  const send = () => {
    if (!canSend) return
    write('')
    onSend(prompt)
  }
  return (
    <View style={styles.prompt}>
      <AppTextInput
        aria-label={t('Describe what to change…')}
        placeholder={t('Describe what to change…')}
        value={text}
        onChangeText={write}
        multiline
        maxLength={LONGEST_PROMPT}
        editable={!busy}
        returnKeyType="send"
        submitBehavior="submit"
        // The browser's word for it.
        blurOnSubmit
        onSubmitEditing={send}
        keyboardAppearance="dark"
        style={chips.field}
      />
      <RoundButton icon="send" label={t('Send')} accent={canSend} disabled={!canSend} onPress={send} />
    </View>
  )
}

const CHIP = 38

const useChips = themedStyles(colors => ({
  chip: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.sm,
    minHeight: CHIP,
    paddingHorizontal: space.lg,
    borderRadius: radii.pill,
    backgroundColor: colors.fillSecondary,
  },
  expanded: { backgroundColor: colors.fillActive },
  filled: { backgroundColor: colors.accent },
  disabled: { opacity: 0.4 },
  badge: {
    minWidth: 20,
    alignItems: 'center',
    paddingHorizontal: space.sm,
    borderRadius: radii.pill,
    backgroundColor: 'rgba(0, 0, 0, 0.28)',
  },
  field: {
    flex: 1,
    minHeight: sizes.touch,
    maxHeight: 96,
    paddingHorizontal: space.xl,
    paddingVertical: space.lg,
    borderRadius: radii.composer,
    backgroundColor: colors.fillSecondary,
  },
}))

const styles = StyleSheet.create({
  status: { flexDirection: 'row', alignItems: 'center', gap: space.lg, paddingHorizontal: space.xl },
  problem: { flex: 1 },
  note: { paddingHorizontal: space.xl },
  row: { gap: space.md, paddingHorizontal: space.xl },
  prompt: { flexDirection: 'row', alignItems: 'flex-end', gap: space.sm, paddingHorizontal: space.xl },
})
