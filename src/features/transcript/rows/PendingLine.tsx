// Shows the status of a message that the computer doesn't have yet.
import { use, useEffect, useState } from 'react'
import { Pressable, View } from 'react-native'
import { OutboxCancel, useUploadPercentage } from '@/features/sessions/outgoingMessages'
import { type TextKey, useT } from '@/i18n'
import type { PendingMessageState } from '@/tarn/conversation/conversationTypes'
import type { Attachment } from '@/tarn/outgoing/attachments'
import { AppText } from '@/ui/text/AppText'
import { sizes, space } from '@/ui/theme/theme'

interface PendingLineProps {
  id: string
  state: PendingMessageState
  files?: readonly Attachment[]
}

/**
 * Tells messages in the outbox from other pending ones, and is cut off again before an id is
 * passed to `cancel`.
 */
const OUTBOX_PREFIX = /^outbox:/
/**
 * Shared by all lines without files, so that the default isn't a new array on each render.
 */
const NO_FILES: readonly Attachment[] = []

export function PendingLine(props: PendingLineProps) {
  const { state } = props
  const isUsuallyBrief = state !== 'waiting' && state !== 'unsure'
  // The key mounts a new line for each state, so the delay starts again: when 'uploading' becomes
  // 'sending', the new status stays away for another 600 ms. The states 'waiting' and 'unsure' can
  // last, so they are shown at once.
  return isUsuallyBrief ? <DelayedStatusLine key={state} {...props} /> : <StatusLine {...props} />
}

/** The status appears after this time. Most messages are sent before anybody needs to read it. */
const DISPLAY_DELAY_MS = 600

/**
 * Shows the status after a delay. Messages in the outbox usually take longer than that, so an empty line keeps the
 * space for their status free.
 */
function DelayedStatusLine(props: PendingLineProps) {
  const [isVisible, setVisible] = useState(false)
  useEffect(() => {
    // If the state changes or the message goes away sooner, the cleanup stops the timer, and that
    // status never appears.
    const timer = setTimeout(() => setVisible(true), DISPLAY_DELAY_MS)
    return () => clearTimeout(timer)
  }, [])
  if (isVisible) return <StatusLine {...props} />
  return OUTBOX_PREFIX.test(props.id) ? (
    <View style={row}>
      <Caption text=" " />
    </View>
  ) : null
}

/**
 * 'uploading' is left out because its text needs a percentage. Any other state that is added to
 * the type must get a text here, or the code doesn't compile.
 */
const STATUS_TEXTS: Record<Exclude<PendingMessageState, 'uploading'>, TextKey> = {
  waiting: 'Waiting for your computer',
  behind: 'Waiting for the message above',
  sending: 'Sending…',
  unsure: 'Checking whether your computer got it…',
}

function StatusLine({ id, state, files = NO_FILES }: PendingLineProps) {
  const t = useT()
  // Cancelling is offered only if the context provides a function, the id is from the outbox and
  // sending hasn't begun. The function gets the bare id: 'outbox:42' is passed as '42'.
  const cancel = use(OutboxCancel)
  return (
    <View style={row}>
      {state === 'uploading' ? <UploadProgress files={files} /> : <Caption text={t(STATUS_TEXTS[state])} />}
      {cancel && state !== 'sending' && OUTBOX_PREFIX.test(id) && (
        <Pressable
          role="button"
          aria-label={t('Cancel this message')}
          hitSlop={{ top: 14, bottom: 14, left: space.md, right: space.md }}
          onPress={() => cancel(id.replace(OUTBOX_PREFIX, ''))}
        >
          <AppText variant="captionMedium" tone="accent">
            {t('Cancel')}
          </AppText>
        </Pressable>
      )}
    </View>
  )
}

/**
 * A component of its own, so that the progress hook runs only during an upload. `StatusLine`
 * couldn't call it conditionally.
 */
function UploadProgress({ files }: { files: readonly Attachment[] }) {
  const t = useT()
  return <Caption text={t('Uploading… {percent}%', { percent: useUploadPercentage(files) })} />
}

function Caption({ text }: { text: string }) {
  return (
    <AppText variant="caption" tone="inkHint">
      {text}
    </AppText>
  )
}

const row = {
  flexDirection: 'row',
  justifyContent: 'flex-end',
  gap: space.md,
  paddingHorizontal: sizes.screenPadding,
  paddingTop: space.xs,
} as const
