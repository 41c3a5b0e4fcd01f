// Sample data for the components around a transcript.
import type { NeedsYouCard } from '@/features/chat/home/needsYouCards'
import type { GuestShare } from '@/features/chat/share/chatSharedWithGuest'
import { noProject } from '@/features/sessions/chatProject'
import type { Project, SessionSummary } from '@/tarn/adapter/workspaceCatalog'
import type { Turn } from '@/tarn/conversation/conversationTypes'

/**
 * Takes `container` out of the empty project and keeps the rest, so the sample project below is
 * built without that field.
 */
const { container: _, ...defaultProject } = noProject()
/**
 * Starts from the defaults of `noProject` and replaces what the gallery shows. Its id links the
 * sample chats to it, and its name is repeated in the waiting card.
 */
export const SAMPLE_PROJECT: Project = {
  ...defaultProject,
  id: 'lighthouse',
  name: 'Lighthouse',
  branch: 'quiet-nights',
  color: '#2f7d6d',
}

/**
 * The title doubles as the id, so two chats with the same title count as the same chat. Chats are
 * busy and belong to the sample project unless the fields say otherwise, as these are spread last.
 */
const createSession = (title: string, fields: Partial<SessionSummary>): SessionSummary => ({
  id: title,
  projectId: SAMPLE_PROJECT.id,
  title,
  harness: 'claude',
  model: '',
  modelName: '',
  branch: '',
  updatedAt: 0,
  busy: true,
  ...fields,
})

/**
 * The list runs from newest to oldest, with `updatedAt` 3, 2, 1 and the default 0. These are small
 * numbers for ordering and not real times.
 */
export const SAMPLE_CHATS: readonly SessionSummary[] = [
  createSession('Tests for the tide table', { updatedAt: 3 }),
  createSession('Three eggs and an onion', { projectId: '', updatedAt: 2 }),
  createSession('Read the logs of 1911 and tell me about every storm that the keeper wrote down', {
    updatedAt: 1,
  }),
  createSession('Deploy the new lamp', { waiting: 'approval' }),
]

/**
 * One card of each kind used here: a chat that waits, a room with a reply, and a count of runs.
 * The chat is created again with the same title as in SAMPLE_CHATS, so it is another object with
 * the same id; renaming only one of them would break that match. Each room member uses its colour
 * as id and name too.
 */
export const SAMPLE_NEEDS_YOU_CARDS: readonly NeedsYouCard[] = [
  {
    kind: 'waiting',
    key: 'chat',
    row: {
      kind: 'chat',
      key: 'chat',
      at: 0,
      chat: createSession('Deploy the new lamp', { waiting: 'approval' }),
      project: SAMPLE_PROJECT.name,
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

/**
 * A share with a guest online and two messages waiting. Their ids differ, so a list can tell them
 * apart even if the texts were equal.
 */
export const SAMPLE_CHAT_SHARED_WITH_GUEST: GuestShare = {
  id: 'share',
  inviteUrl: 'https://share.example.com/a',
  guestName: 'Robin',
  relayStatus: 'online',
  waiting: [
    { id: '1', text: 'Could the lamp be green on Fridays?' },
    { id: '2', text: 'And who pays for the new bulb?' },
  ],
}

/**
 * The name serves as the id and as the attachment id, so files need different names. A size that
 * is missing or 0 leaves the `size` key out: "tower.png" has none, while "lamp.ts" has 812.
 */
const createFileEntry = (name: string, mimeType: string, size?: number) => ({
  id: name,
  name,
  mimeType,
  ...(size && { size }),
  ref: { attachmentId: name },
})

/**
 * One turn that holds files in three ways: sent by the user with `own` set, as a ready picture
 * inside a media item, and in a reply, where `own` is left out. Code that gathers files from a
 * turn has to look into both `files` and `media`, where the entry is nested under `file`.
 */
export const SAMPLE_TURNS_WITH_FILES: readonly Turn[] = [
  {
    id: 'turn',
    copyText: '',
    items: [
      {
        type: 'files',
        id: 'own',
        own: true,
        files: [
          createFileEntry('lens.jpg', 'image/jpeg', 1_800_000),
          createFileEntry('maintenance log 2026, as the keeper left it.pdf', 'application/pdf', 48_211),
        ],
      },
      {
        type: 'media',
        id: 'media',
        media: [
          {
            id: 'tower',
            kind: 'image',
            status: 'ready',
            sourceId: '',
            file: createFileEntry('tower.png', 'image/png'),
          },
        ],
      },
      { type: 'files', id: 'reply', files: [createFileEntry('lamp.ts', 'text/typescript', 812)] },
    ],
  },
]
