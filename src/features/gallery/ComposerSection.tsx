/*
 * Shows the composer once for each entry of a sample table, then waiting messages and the picker
 * for recent photos. A sample's text and files don't reach Composer as props: they are stored as a
 * draft, and the composer gets the key of that draft. The remaining fields are passed straight
 * through. The store must be written before the composer renders for the first time, which Shown
 * takes care of. Handlers are empty apart from those of the picker.
 */
import { useRef, useState } from 'react'
import { View } from 'react-native'
import { outgoing } from '@/features/sessions/outgoing'
import type { Attachment } from '@/tarn/outgoing/attachments'
import type { QueuedMessage } from '@/tarn/outgoing/messageQueue'
import { PrimaryButton } from '@/ui/forms/PrimaryButton'
import { measureAnchor, type ViewHandle } from '@/ui/menus/measureAnchor'
import type { AnchorRect } from '@/ui/menus/popoverPosition'
import { Composer, type ComposerProps } from '../composer/Composer'
import type { MentionCandidate } from '../composer/mentions/mentions'
import { QuickPhotoPicker } from '../composer/photos/QuickPhotoPicker'
import { QueueStrip } from '../composer/QueueStrip'
import { compositionFor } from '../composer/useComposition'
import { ModelChipContext } from '../models/chip/ModelChip'
import { Specimen } from './Specimen'

const done = async () => {}
/**
 * Fields in more replace the defaults because they are spread last. PICTURE is declared below,
 * which works as long as the first call comes after it, as in SAMPLES.
 */
const file = (id: string, name: string, mimeType: string, more: Partial<Attachment> = {}): Attachment => ({
  id,
  name,
  mimeType,
  size: 1000,
  uri: PICTURE,
  data: 'a',
  ...more,
})
/**
 * The "#" of each colour is written as %23, since a bare one would end the data and begin a
 * fragment. PHOTOS relies on the text e8b04a being in here.
 */
const PICTURE =
  'data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg" width="80" height="80"><rect width="80" height="80" fill="%23e8b04a"/><circle cx="40" cy="46" r="22" fill="%23446"/></svg>'

/**
 * Partial lets a sample name just the props that make up its state. The three fields added here
 * are for Shown and aren't passed on to Composer.
 */
interface Sample extends Partial<ComposerProps> {
  name: string
  text?: string
  files?: Attachment[]
}

const PERMISSION = { label: 'Full access', icon: 'shieldAccess', caution: true, onPress: done } as const
const PROJECT = { id: 'project', label: 'Lighthouse', icon: 'folder', onPress: done, onRemove: done } as const

const MODEL = { harness: 'claude', label: 'Claude Opus 5.5', effortLabel: 'High', onPress: done }
/**
 * Mixes categories, and includes an app that is neither connected nor described. Used by the
 * sample in which a mention is being typed.
 */
const CANDIDATES: readonly MentionCandidate[] = [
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
 * Each name doubles as React key and as the end of the draft key: "A line" is stored under
 * "gallery:A line". A repeated name would make two samples share one draft.
 */
const SAMPLES: readonly Sample[] = [
  { name: 'At rest' },
  { name: 'At rest, with full access', permissionIndicator: PERMISSION },
  { name: 'While the agent works', busy: true, onStop: done },
  { name: 'A line', text: 'Paint the lamp room white' },
  {
    name: 'Several lines',
    text: 'Paint the lamp room white.\n\nThen check the fog signal, and tell me what it needs before winter.',
    permissionIndicator: PERMISSION,
  },
  {
    name: 'Files',
    text: 'What is wrong with this lens?',
    files: [
      file('one', 'lens.jpg', 'image/jpeg', { original: { uri: '', name: '', mimeType: '', size: 1 } }),
      file('two', 'lens, from the side.jpg', 'image/jpeg', { pending: true }),
      file('three', 'maintenance log 2026.pdf', 'application/pdf'),
    ],
  },
  { name: 'An answer, in a project', reply: 'The lamp turns\nevery ten seconds.', contextChips: [PROJECT] },
  { name: 'A mention that is typed', text: 'Ask @', mentionCandidates: CANDIDATES },
  { name: 'A command that is typed', text: '/re' },
  { name: 'An error', notice: { text: 'The agent stopped unexpectedly. Try again.', dismiss: done } },
  { name: 'Locked', lockedReason: 'Resolve this approval request to continue' },
]

export function ComposerSection() {
  return (
    <>
      {SAMPLES.map(sample => (
        <Shown key={sample.name} {...sample} />
      ))}
      <Specimen name="Messages that wait">
        <View style={{ marginHorizontal: -12 }}>
          <QueueStrip queued={WAITING} onSendNow={done} onRemove={done} />
        </View>
      </Specimen>
      <RecentPhotos />
    </>
  )
}

/**
 * One message has a line break in its text, the other has no text and two files. SAMPLES needs its
 * files while the module loads; this list is read by ComposerSection when it renders, so it can
 * come later.
 */
const WAITING: readonly QueuedMessage[] = [
  { id: '1', conversationId: '', text: 'And then\npaint the tower', attachments: [], createdAt: 0 },
  {
    id: '2',
    conversationId: '',
    text: '',
    attachments: [file('a', 'a', ''), file('b', 'b', '')],
    createdAt: 0,
  },
]

/**
 * The index, as one hex digit, replaces the first digit of the fill colour: 0 gives 08b04a, 10
 * gives a8b04a. Every id is thus a different picture. From index 16 on there would be two digits
 * and no valid colour.
 */
const PHOTOS = Array.from({ length: 12 }, (_, i) => ({
  id: PICTURE.replace('e8b04a', `${i.toString(16)}8b04a`),
  filename: `photo ${i}`,
}))

function RecentPhotos() {
  const button = useRef<ViewHandle>(null)
  const [composer, setComposer] = useState<AnchorRect | null>(null)
  const [open, setOpen] = useState(false)
  const close = () => setOpen(false)
  // The await keeps the order: position first, then open. Opened earlier, the picker would render
  // with a null or outdated position.
  const show = async () => {
    setComposer(await measureAnchor(button))
    setOpen(true)
  }
  return (
    <Specimen name="Recent photos">
      <View ref={button}>
        <PrimaryButton quiet label="Recent photos" onPress={show} />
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
    </Specimen>
  )
}

/**
 * Whatever the sample sets comes last in the props and replaces the defaults for onSend and
 * active.
 */
function Shown({ name, text = '', files = [], ...props }: Sample) {
  const draftKey = `gallery:${name}`
  // Used for its timing, not for state: React runs the initializer during the first render of this
  // component, so the draft is there before Composer renders. In an effect it would come too late
  // for that render. Missing text or files are written as an empty string and an empty list.
  useState(() => {
    compositionFor(draftKey).write(text)
    outgoing.drafts.writeDraftFiles(draftKey, files)
  })
  return (
    <Specimen name={name}>
      <View style={{ marginHorizontal: -12 }}>
        <ModelChipContext value={MODEL}>
          <Composer draftKey={draftKey} onSend={done} active={false} {...props} />
        </ModelChipContext>
      </View>
    </Specimen>
  )
}
