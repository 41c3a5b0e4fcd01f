import { useState } from 'react'
import { View } from 'react-native'
import { outgoing } from '@/features/sessions/outgoing'
import type { Attachment } from '@/tarn/outgoing/attachments'
import { Composer, type ComposerProps } from '../composer/Composer'
import { compositionFor } from '../composer/useComposition'
import { Specimen } from './Specimen'

const done = async () => {}
const file = (id: string, name: string, mimeType: string, more: Partial<Attachment> = {}): Attachment => ({
  id,
  name,
  mimeType,
  size: 1000,
  uri: PICTURE,
  data: 'a',
  ...more,
})
const PICTURE =
  'data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg" width="80" height="80"><rect width="80" height="80" fill="%23e8b04a"/><circle cx="40" cy="46" r="22" fill="%23446"/></svg>'

interface Sample extends Partial<ComposerProps> {
  name: string
  text?: string
  files?: Attachment[]
}

const PERMISSION = { label: 'Full access', icon: 'shieldAccess', caution: true, onPress: done } as const
const PROJECT = { id: 'project', label: 'Lighthouse', icon: 'folder', onPress: done, onRemove: done } as const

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
  { name: 'An error', notice: { text: 'The agent stopped unexpectedly. Try again.', dismiss: done } },
  { name: 'Locked', lockedReason: 'Resolve this approval request to continue' },
]

export function ComposerSection() {
  return SAMPLES.map(sample => <Shown key={sample.name} {...sample} />)
}

function Shown({ name, text = '', files = [], ...props }: Sample) {
  const draftKey = `gallery:${name}`
  useState(() => {
    compositionFor(draftKey).write(text)
    outgoing.drafts.writeDraftFiles(draftKey, files)
  })
  return (
    <Specimen name={name}>
      <View style={{ marginHorizontal: -12 }}>
        <Composer draftKey={draftKey} onSend={done} compact {...props} />
      </View>
    </Specimen>
  )
}
