// The content of the share sheet: a button that creates a link, or the state of the shared chat.
import { useState } from 'react'
import { View } from 'react-native'
import { type TextKey, useT } from '@/i18n'
import { markInvisibleCharacters } from '@/i18n/invisibleCharacters'
import { clipboard } from '@/platform/clipboard'
import { canShareText, shareText } from '@/platform/share'
import type { GuestMessage } from '@/tarn/live/projectAndThreadRecords'
import { useCanAnswer } from '@/ui/consent/useCanAnswer'
import { PillButton } from '@/ui/forms/PillButton'
import { PrimaryButton } from '@/ui/forms/PrimaryButton'
import { haptics } from '@/ui/haptics'
import { LazyRows } from '@/ui/lists/LazyRows'
import { ScrollView } from '@/ui/lists/ScrollView'
import { sheetContentStyles } from '@/ui/sheets/sheetContentStyles'
import { AppText } from '@/ui/text/AppText'
import {
  type Palette,
  panelBoxStyle,
  RADIUS_CURVE,
  radii,
  sizes,
  space,
  themedStyles,
  useColors,
} from '@/ui/theme/theme'
import type { GuestShare } from './chatSharedWithGuest'

interface ShareWithGuestViewProps {
  /**
   * While this is null the view offers only the button that creates a link. Otherwise it shows the
   * card with the relay's state and "Stop sharing", plus the invite link and the waiting messages
   * if there are any.
   */
  share: GuestShare | null
  /** The link is being created or closed. */
  busy: boolean
  /** A guest's message is being sent or dismissed. */
  isDeciding: boolean
  /**
   * Text that is ready to display. Null removes the alert.
   */
  error: string | null
  /**
   * Receives failures of copying and sharing the link, which happen inside this view. The parent
   * turns them into `error`, so they appear in the same place as failed commands.
   */
  onError: (failure: unknown) => void
  onCreate: () => void
  onStop: () => void
  /**
   * Passes the whole message rather than its id, because the sheet also sends the text that the
   * user saw along with the decision.
   */
  onDecide: (message: GuestMessage, decision: 'send' | 'dismiss') => void
}

/**
 * Keeps no state of its own: a press goes to the parent, and the result comes back through
 * `share`, `busy` and `error`. While the link is being created or closed, messages can't be
 * decided on either. The reverse doesn't hold: "Stop sharing" stays enabled during a decision, so
 * that a slow one can't keep the user from ending the share.
 */
export function ShareWithGuestView(props: ShareWithGuestViewProps) {
  const { share, busy, isDeciding, error, onCreate, onDecide, onStop } = props
  const t = useT()
  const styles = useStyles()
  return (
    <ScrollView style={styles.scroll} contentContainerStyle={sheetContentStyles.page}>
      <AppText tone="inkSecondary">
        {t(
          'Send a one-time link so someone can follow this chat live. Messages they propose wait for your approval.',
        )}
      </AppText>
      {error !== null && (
        <AppText variant="secondary" tone="danger" role="alert">
          {error}
        </AppText>
      )}
      {share ? (
        <View style={styles.card}>
          <RelayStatus share={share} />
          {share.inviteUrl && <InviteLink url={share.inviteUrl} onError={props.onError} />}
          {share.waiting.length > 0 && (
            <View style={styles.waiting}>
              <AppText variant="captionMedium" tone="inkSecondary" role="heading">
                {t('Waiting for your approval')}
              </AppText>
              <LazyRows>
                {share.waiting.map(message => (
                  <ProposedMessage
                    key={message.id}
                    message={message}
                    disabled={busy || isDeciding}
                    onDecide={decision => onDecide(message, decision)}
                  />
                ))}
              </LazyRows>
            </View>
          )}
          <PillButton variant="danger" label={t('Stop sharing')} disabled={busy} onPress={onStop} />
        </View>
      ) : (
        <PrimaryButton label={t('Create share link')} busy={busy} onPress={onCreate} />
      )}
    </ScrollView>
  )
}

/**
 * Holds just the two settled states. For any other status, such as the "connecting" that
 * `readGuestShare` fills in when the record has none, the lookup gives undefined, and
 * `RelayStatus` falls back to the warning color and "Connecting share link…". As this is a Map, a
 * status like "constructor" can't match an inherited property.
 */
const RELAY_LABELS = new Map<string, { text: TextKey; color: keyof Palette }>([
  ['online', { text: 'Live link active', color: 'success' }],
  ['offline', { text: 'Reconnecting share link…', color: 'danger' }],
])

/**
 * The two lines of text are independent: the first depends on whether a guest has a name, the
 * second on the relay. A guest who has joined therefore stays named while the link reconnects.
 */
function RelayStatus({ share: { guestName, relayStatus } }: { share: GuestShare }) {
  const t = useT()
  const styles = useStyles()
  const colors = useColors()
  const relay = RELAY_LABELS.get(relayStatus)
  return (
    <View style={styles.relay}>
      <View style={[styles.dot, { backgroundColor: colors[relay?.color ?? 'warning'] }]} />
      <View style={styles.texts}>
        <AppText variant="uiMedium" tone="ink">
          {guestName ? t('{name} joined this chat', { name: guestName }) : t('Link ready · one-time invite')}
        </AppText>
        <AppText variant="secondary" tone="inkSecondary">
          {t(relay?.text ?? 'Connecting share link…')}
        </AppText>
      </View>
    </View>
  )
}

/**
 * Rendered only while the share has an invite URL. Sharing is offered only where the platform
 * supports it, copying in either case.
 */
function InviteLink({ url, onError }: { url: string; onError: (failure: unknown) => void }) {
  const t = useT()
  const styles = useStyles()
  // Holds the copied URL instead of a boolean. If the share gets a new link while this component
  // stays mounted, the comparison with `url` fails and the label returns to "Copy link".
  const [copiedUrl, setCopiedUrl] = useState<string | null>(null)
  // The haptic feedback and the "Copied" label come after the await, so a failed write triggers
  // neither. The rejection reaches `onError` through the catch at the button.
  const copy = async () => {
    await clipboard.writeText(url)
    haptics.success()
    setCopiedUrl(url)
  }
  return (
    <View style={styles.buttons}>
      <View style={styles.half}>
        <PillButton
          label={copiedUrl === url ? t('Copied') : t('Copy link')}
          onPress={() => void copy().catch(onError)}
        />
      </View>
      {canShareText && (
        <View style={styles.half}>
          <PillButton
            variant="strong"
            label={t('Share')}
            onPress={() => void shareText(url).catch(onError)}
          />
        </View>
      )}
    </View>
  )
}

interface ProposedMessageProps {
  message: GuestMessage
  /**
   * True while any decision or link request is running, so it blocks the buttons of all waiting
   * messages, not just those of the one being decided.
   */
  disabled: boolean
  onDecide: (decision: 'send' | 'dismiss') => void
}

/**
 * A message from the guest, which the user can send or dismiss. It is shown as plain text without links, because a
 * stranger wrote it.
 */
function ProposedMessage({ message, disabled, onDecide }: ProposedMessageProps) {
  const t = useT()
  const styles = useStyles()
  // Depends on the text of this message. Until it is true, both buttons stay disabled, so even
  // dismissing has to wait.
  const canAnswer = useCanAnswer(message.text)
  return (
    <View style={styles.message}>
      <AppText tone="ink">{markInvisibleCharacters(message.text)}</AppText>
      <View style={styles.decision}>
        <PillButton
          variant="link"
          label={t('Dismiss')}
          disabled={disabled || !canAnswer}
          onPress={() => onDecide('dismiss')}
        />
        <PillButton
          variant="strong"
          label={t('Send')}
          disabled={disabled || !canAnswer}
          onPress={() => onDecide('send')}
        />
      </View>
    </View>
  )
}

/**
 * `scroll` doesn't grow, so a short sheet stays as small as its content, and beyond a height of
 * 440 the content scrolls. `minWidth: 0` lets a long guest name shrink to the row instead of
 * widening it. `half` shares the row equally, so the copy button fills it when there is no share
 * button.
 */
const useStyles = themedStyles(colors => ({
  scroll: { flexGrow: 0, maxHeight: 440 },
  card: { gap: space.xl, padding: space.xl, ...panelBoxStyle(colors, radii.cardGroup) },
  relay: { flexDirection: 'row', gap: space.lg },
  dot: { width: sizes.dot, height: sizes.dot, marginTop: 7, borderRadius: radii.pill },
  texts: { flex: 1, minWidth: 0 },
  buttons: { flexDirection: 'row', gap: space.md },
  half: { flex: 1 },
  waiting: { gap: space.md },
  message: {
    gap: space.md,
    padding: space.lg,
    borderRadius: radii.card,
    backgroundColor: colors.fillSecondary,
    ...RADIUS_CURVE,
  },
  decision: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'flex-end',
    gap: space.lg,
  },
}))
