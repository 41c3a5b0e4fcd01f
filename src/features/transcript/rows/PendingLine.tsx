// How far a message has come that is not on the computer yet.
import { use, useEffect, useState } from 'react'
import { Pressable, View } from 'react-native'
import { OutboxCancel, usePercentUploaded } from '@/features/sessions/outgoing'
import { type TextKey, useT } from '@/i18n'
import type { Pending } from '@/tarn/conversation/types'
import type { Attachment } from '@/tarn/outgoing/attachments'
import { AppText } from '@/ui/text/AppText'
import { sizes, space } from '@/ui/theme/theme'

interface PendingLineProps {
  id: string
  state: Pending
  /** What goes with the message. */
  files?: readonly Attachment[]
}

const OUTBOX = /^outbox:/
const NO_FILES: readonly Attachment[] = []

export function PendingLine(props: PendingLineProps) {
  const { state } = props
  const isSoonOver = state !== 'waiting' && state !== 'unsure'
  return isSoonOver ? <Patient key={state} {...props} /> : <Line {...props} />
}

/** Most messages are gone before anyone needs to read that they are going. */
const PATIENCE_MS = 600

/** What takes longer from the start has its place for the words at once. */
function Patient(props: PendingLineProps) {
  const [shows, setShows] = useState(false)
  useEffect(() => {
    const timer = setTimeout(() => setShows(true), PATIENCE_MS)
    return () => clearTimeout(timer)
  }, [])
  if (shows) return <Line {...props} />
  return OUTBOX.test(props.id) ? (
    <View style={row}>
      <Caption text=" " />
    </View>
  ) : null
}

const WORDS: Record<Exclude<Pending, 'uploading'>, TextKey> = {
  waiting: 'Waiting for your computer',
  behind: 'Waiting for the message above',
  sending: 'Sending…',
  unsure: 'Checking whether your computer got it…',
}

function Line({ id, state, files = NO_FILES }: PendingLineProps) {
  const t = useT()
  const cancel = use(OutboxCancel)
  return (
    <View style={row}>
      {state === 'uploading' ? <Uploading files={files} /> : <Caption text={t(WORDS[state])} />}
      {cancel && state !== 'sending' && OUTBOX.test(id) && (
        <Pressable
          role="button"
          aria-label={t('Cancel this message')}
          hitSlop={{ top: 14, bottom: 14, left: space.md, right: space.md }}
          onPress={() => cancel(id.replace(OUTBOX, ''))}
        >
          <AppText variant="captionMedium" tone="accent">
            {t('Cancel')}
          </AppText>
        </Pressable>
      )}
    </View>
  )
}

function Uploading({ files }: { files: readonly Attachment[] }) {
  const t = useT()
  return <Caption text={t('Uploading… {percent}%', { percent: usePercentUploaded(files) })} />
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
