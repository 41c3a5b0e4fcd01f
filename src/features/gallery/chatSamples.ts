// What surrounds a chat, as its parts get it.
import type { NeedsYouCard } from '@/features/chat/home/needsYou'
import type { GuestShare } from '@/features/chat/share/guestShare'
import { noProject } from '@/features/sessions/chatPlace'
import type { Project, SessionSummary } from '@/tarn/adapter/records'
import type { Turn } from '@/tarn/conversation/types'

const { container: _, ...place } = noProject()
export const LIGHTHOUSE: Project = {
  ...place,
  id: 'lighthouse',
  name: 'Lighthouse',
  branch: 'quiet-nights',
  color: '#2f7d6d',
}

const chat = (title: string, fields: Partial<SessionSummary>): SessionSummary => ({
  id: title,
  projectId: LIGHTHOUSE.id,
  title,
  harness: 'claude',
  model: '',
  branch: '',
  updatedAt: 0,
  busy: true,
  ...fields,
})

export const OTHER_CHATS: readonly SessionSummary[] = [
  chat('Tests for the tide table', { updatedAt: 3 }),
  chat('Three eggs and an onion', { projectId: '', updatedAt: 2 }),
  chat('Read the logs of 1911 and tell me about every storm that the keeper wrote down', { updatedAt: 1 }),
  chat('Deploy the new lamp', { waiting: 'approval' }),
]

export const NEEDS_YOU: readonly NeedsYouCard[] = [
  {
    kind: 'waiting',
    key: 'chat',
    row: {
      kind: 'chat',
      key: 'chat',
      at: 0,
      chat: chat('Deploy the new lamp', { waiting: 'approval' }),
      project: LIGHTHOUSE.name,
      status: 'waiting',
      pinned: false,
    },
  },
  {
    kind: 'replied',
    key: 'room',
    row: {
      kind: 'room',
      key: 'room',
      at: 0,
      room: {
        id: 'room',
        name: 'The night watch',
        section: '',
        responder: 'lead',
        members: ['jade', 'amber', 'violet'].map(color => ({ id: color, name: color, icon: '', color })),
        working: false,
        waiting: false,
        lastMessage: '',
        lastCarries: null,
        lastActiveAt: 0,
      },
    },
  },
  { kind: 'runs', key: 'runs', count: 1 },
]

export const GUEST_SHARE: GuestShare = {
  id: 'share',
  inviteUrl: 'https://share.example.com/a',
  guestName: 'Robin',
  relayStatus: 'online',
  waiting: [
    { id: '1', text: 'Could the lamp be green on Fridays?' },
    { id: '2', text: 'And who pays for the new bulb?' },
  ],
}

const file = (name: string, mimeType: string, size?: number) => ({
  id: name,
  name,
  mimeType,
  ...(size && { size }),
  ref: { attachmentId: name },
})

export const CHAT_FILES: readonly Turn[] = [
  {
    id: 'turn',
    copyText: '',
    items: [
      {
        type: 'files',
        id: 'own',
        own: true,
        files: [
          file('lens.jpg', 'image/jpeg', 1_800_000),
          file('maintenance log 2026, as the keeper left it.pdf', 'application/pdf', 48_211),
        ],
      },
      {
        type: 'media',
        id: 'media',
        media: [
          { id: 'tower', kind: 'image', status: 'ready', sourceId: '', file: file('tower.png', 'image/png') },
        ],
      },
      { type: 'files', id: 'reply', files: [file('lamp.ts', 'text/typescript', 812)] },
    ],
  },
]
