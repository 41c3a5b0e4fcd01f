/*
 * Draws the chat composer in a fixed set of states, followed by a strip of queued messages and a
 * photo picker. Each composer sample is plain data: its text and files are written to a draft
 * under a key of its own, and its other fields go to Composer as props. Sample and composer meet
 * through that draft key, so the draft has to be filled before the composer first renders. The
 * callbacks do nothing, except those that open and close the picker.
 */
import { useRef, useState } from 'react'
import { View } from 'react-native'
import { outgoingMessageManager } from '@/features/sessions/outgoingMessages'
import type { Attachment } from '@/tarn/outgoing/attachments'
import type { QueuedMessage } from '@/tarn/outgoing/chatMessageQueue'
import { PrimaryButton } from '@/ui/forms/PrimaryButton'
import { measureAnchor, type ViewHandle } from '@/ui/menus/measureAnchor'
import type { AnchorRect } from '@/ui/menus/popoverPosition'
import { Composer, type ComposerProps } from '../composer/Composer'
import type { MentionCandidate } from '../composer/mentions/mentions'
import { messageCompositionFor } from '../composer/messageCompositionHooks'
import { QuickPhotoPicker } from '../composer/photos/QuickPhotoPicker'
import { QueueStrip } from '../composer/QueueStrip'
import { ModelChipContext } from '../models/chip/ModelChipButton'
import { ComponentExample } from './ComponentExample'

const noopAsync = async () => {}
/**
 * The overrides are spread last, so they win over the defaults. PICTURE_URI is declared further
 * down and is read when this is called; a call above that declaration would throw.
 */
const createAttachment = (
  id: string,
  name: string,
  mimeType: string,
  overrides: Partial<Attachment> = {},
): Attachment => ({
  id,
  name,
  mimeType,
  size: 1000,
  uri: PICTURE_URI,
  data: 'a',
  ...overrides,
})
/**
 * %23 is an escaped "#", which would otherwise start the fragment of the URI. PHOTOS searches for
 * the text e8b04a, so changing this colour means changing it there too.
 */
const PICTURE_URI =
  'data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg" width="80" height="80"><rect width="80" height="80" fill="%23e8b04a"/><circle cx="40" cy="46" r="22" fill="%23446"/></svg>'

/**
 * Adds to the composer's props the three fields that ComposerExample takes out again before it
 * passes the rest on.
 */
interface ComposerSample extends Partial<ComposerProps> {
  name: string
  text?: string
  files?: Attachment[]
}

const PERMISSION_INDICATOR = {
  label: 'Full access',
  icon: 'shieldAccess',
  caution: true,
  onPress: noopAsync,
} as const
const PROJECT_CHIP = {
  id: 'project',
  label: 'Lighthouse',
  icon: 'folder',
  onPress: noopAsync,
  onRemove: noopAsync,
} as const

const MODEL_CHIP = { harness: 'claude', label: 'Claude Opus 5.5', effortLabel: 'High', onPress: noopAsync }
/**
 * Covers a candidate that isn't connected and has no subtitle, next to complete ones. The sample
 * whose text ends in "@" receives this list.
 */
const MENTION_CANDIDATES: readonly MentionCandidate[] = [
  {
    id: '1',
    category: 'app',
    label: 'Harbour calendar',
    subtitle: 'Arrivals and departures',
    connected: true,
  },
  { id: '2', category: 'app', label: 'Weather station', connected: false },
  { id: '3', category: 'bot', label: 'Hanna', subtitle: 'Tarnbot' },
  { id: '4', category: 'skill', label: 'Lens care', subtitle: 'How the great lens is cleaned' },
]

/**
 * Names must be unique: each one is the React key and also part of the draft key, so two equal
 * names would write to the same draft.
 */
const SAMPLES: readonly ComposerSample[] = [
  { name: 'At rest' },
  { name: 'At rest, with full access', permissionIndicator: PERMISSION_INDICATOR },
  { name: 'While the agent works', busy: true, onStop: noopAsync },
  { name: 'A line', text: 'Paint the lamp room white' },
  {
    name: 'Several lines',
    text: 'Paint the lamp room white.\n\nThen check the fog signal, and tell me what it needs before winter.',
    permissionIndicator: PERMISSION_INDICATOR,
  },
  {
    name: 'Files',
    text: 'What is wrong with this lens?',
    files: [
      createAttachment('one', 'lens.jpg', 'image/jpeg', {
        original: { uri: '', name: '', mimeType: '', size: 1 },
      }),
      createAttachment('two', 'lens, from the side.jpg', 'image/jpeg', { pending: true }),
      createAttachment('three', 'maintenance log 2026.pdf', 'application/pdf'),
    ],
  },
  {
    name: 'An answer, in a project',
    reply: 'The lamp turns\nevery ten seconds.',
    contextChips: [PROJECT_CHIP],
  },
  { name: 'A mention that is typed', text: 'Ask @', mentionCandidates: MENTION_CANDIDATES },
  { name: 'A command that is typed', text: '/re' },
  { name: 'An error', notice: { text: 'The agent stopped unexpectedly. Try again.', dismiss: noopAsync } },
  { name: 'Locked', lockedReason: 'Resolve this approval request to continue' },
]

export function ComposerExamples() {
  return (
    <>
      {SAMPLES.map(sample => (
        <ComposerExample key={sample.name} {...sample} />
      ))}
      <ComponentExample name="Messages that wait">
        <View style={{ marginHorizontal: -12 }}>
          <QueueStrip queued={QUEUED_MESSAGES} onSendNow={noopAsync} onRemove={noopAsync} />
        </View>
      </ComponentExample>
      <RecentPhotosExample />
    </>
  )
}

/**
 * The second message has two attachments and an empty text, the case in which the strip has no
 * words to show. The list may stand below ComposerExamples because it is read during rendering,
 * after the module has loaded.
 */
const QUEUED_MESSAGES: readonly QueuedMessage[] = [
  { id: '1', conversationId: '', text: 'And then\npaint the tower', attachments: [], createdAt: 0 },
  {
    id: '2',
    conversationId: '',
    text: '',
    attachments: [createAttachment('a', 'a', ''), createAttachment('b', 'b', '')],
    createdAt: 0,
  },
]

/**
 * Gives each photo its own picture by replacing the first hex digit of the fill: photo 0 gets
 * 08b04a, photo 11 gets b8b04a. This works for up to 16 photos, since index 16 would add a second
 * digit and break the colour.
 */
const PHOTOS = Array.from({ length: 12 }, (_, i) => ({
  id: PICTURE_URI.replace('e8b04a', `${i.toString(16)}8b04a`),
  filename: `photo ${i}`,
}))

function RecentPhotosExample() {
  const buttonRef = useRef<ViewHandle>(null)
  const [composer, setComposer] = useState<AnchorRect | null>(null)
  const [open, setOpen] = useState(false)
  const close = () => setOpen(false)
  // Measures first and opens afterwards, so the picker has its anchor when it appears. If
  // measuring fails, it stays closed.
  const openPicker = async () => {
    setComposer(await measureAnchor(buttonRef))
    setOpen(true)
  }
  return (
    <ComponentExample name="Recent photos">
      <View ref={buttonRef}>
        <PrimaryButton quiet label="Recent photos" onPress={openPicker} />
      </View>
      <QuickPhotoPicker
        open={open}
        composer={composer}
        photos={PHOTOS}
        attached={['1', '3']}
        onPick={close}
        onUnpick={close}
        onLibrary={close}
        onClose={close}
      />
    </ComponentExample>
  )
}

/**
 * Sample props are spread after the defaults, so a sample can replace onSend or active.
 */
function ComposerExample({ name, text = '', files = [], ...props }: ComposerSample) {
  const draftKey = `gallery:${name}`
  // The state is never read; its initializer serves as code that runs on mount. It runs while this
  // component renders, before the Composer below it, whereas an effect would come after the
  // composer's first render. Each new mount writes the sample's text and files again.
  useState(() => {
    messageCompositionFor(draftKey).setText(text)
    outgoingMessageManager.drafts.writeDraftFiles(draftKey, files)
  })
  return (
    <ComponentExample name={name}>
      <View style={{ marginHorizontal: -12 }}>
        <ModelChipContext value={MODEL_CHIP}>
          <Composer draftKey={draftKey} onSend={noopAsync} active={false} {...props} />
        </ModelChipContext>
      </View>
    </ComponentExample>
  )
}
