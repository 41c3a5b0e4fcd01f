// The sample Tarnbots of a new desktop, their files, and a room in which they talk to each other.

import type { ChatRoom } from '../companions/agentChatRooms.ts'
import {
  AGENT_INSTRUCTIONS_PATH,
  AGENT_NOTES_PATH,
  AGENT_PROJECTS_FOLDER,
  newProjectAgentDefaults,
  type ProjectAgent,
} from '../companions/projectAgentState.ts'
import type { DemoDisk } from '../machine/demoDisk.ts'
import type { DesktopProject, ModelSelection, Thread } from '../workspace/workspaceTypes.ts'
import { ChatHistoryBuilder } from './chatHistoryBuilder.ts'
import { createSunsetPng } from './sunsetPng.ts'

/**
 * Defines four Tarnbots once and derives everything about them from that list: projects and chats,
 * agent records, and library files, plus rooms in which two of them talk. The pieces are made by
 * separate functions that never pass results to each other; they fit together because ids and
 * folders are computed from the same short key. All times are counted back from the given now, so
 * the functions should get the same value within one setup.
 */
const MINUTE = 60_000
/**
 * In minutes, not milliseconds, because the functions that agoFrom returns take minutes.
 */
const DAY = 24 * 60

const claude: ModelSelection = {
  provider: 'claudeAgent',
  instanceId: 'claudeAgent',
  model: 'claude-opus-5-5',
  options: { effort: 'high' },
}
const codex: ModelSelection = { provider: 'codex', instanceId: 'codex', model: 'gpt-6.2-astra' }

interface SampleTarnbot {
  /**
   * Source of the project id, the chat id and the folder, so it must be unique. The keys ada and
   * moth are also written out in the rooms and files below.
   */
  key: string
  name: string
  icon: string
  color: string | null
  model: ModelSelection
  instructions: string
  notes?: string
  /** Minutes since the Tarnbot's last message. */
  minutesAgo: number
  /**
   * Pairs in the order in which they were said; each becomes one user message and one reply.
   */
  exchanges: readonly (readonly [message: string, reply: string])[]
  /**
   * Ids of projects that the Tarnbot is linked to, not its own project. Left out, it becomes an
   * empty list.
   */
  projects?: string[]
  /**
   * Spread last into the agent record, so it wins over the defaults. Miso is paused and Old Tom
   * archived this way.
   */
  more?: Partial<Pick<ProjectAgent, 'pausedAt' | 'archivedAt'>>
}

/**
 * A function rather than a constant, since the paused and archived times depend on now. Each call
 * builds new definitions.
 */
const tarnbotDefinitions = (at: (minutes: number) => string): readonly SampleTarnbot[] => [
  {
    key: 'ada',
    name: 'Ada',
    icon: 'tarnbot-pebble',
    color: null,
    model: claude,
    minutesAgo: 34,
    instructions:
      'Help me keep the lighthouse in order. Be brief, say what you have checked, and ask before you spend money.\n',
    notes:
      '# What I remember\n\n- The keeper drinks tea, not coffee.\n- Oil is ordered from the harbour shop on Thursdays.\n- The lamp is cleaned **only while it is off**.\n',
    projects: ['project-lighthouse'],
    exchanges: [
      [
        'Which errands are open this week?',
        'Three: the oil on Thursday, the new wick, and the letter to the harbour office. The letter is written; it only needs your name.',
      ],
      [
        'Can the wick wait until Monday?',
        'Yes. The old one has burnt for 190 hours and is good for 240, so **Monday is early enough**. I’ve put it on your list.',
      ],
    ],
  },
  {
    key: 'moth',
    name: 'Moth',
    icon: 'tarnbot-moth',
    color: null,
    model: codex,
    minutesAgo: 5 * 60,
    instructions:
      'Be my research partner. Find primary sources, compare evidence, and keep research notes.\n',
    notes: '# Sources\n\n- Log books 1911–1934, shelf 2\n- Harbour tables, printed 1928\n',
    projects: ['project-logbook'],
    exchanges: [
      [
        'How often did fog close the harbour in 1911?',
        'On 41 days, most of them in November. The log and the harbour table agree on 39; for the other two, only the log mentions fog.',
      ],
    ],
  },
  {
    key: 'miso',
    name: 'Miso',
    icon: 'tarnbot-kid-cat',
    color: 'amber',
    model: claude,
    minutesAgo: 2 * DAY,
    instructions: 'Tell me something kind about the weather every morning.\n',
    exchanges: [
      [
        'What will tomorrow be like?',
        'Grey until ten, and then the kind of blue that makes boats slow down.',
      ],
    ],
    more: { pausedAt: at(DAY) },
  },
  {
    key: 'tom',
    name: 'Old Tom',
    icon: 'tarnbot-lantern',
    color: null,
    model: codex,
    minutesAgo: 40 * DAY,
    instructions: 'Count the ships.\n',
    exchanges: [['How many today?', 'Seven, and one that turned back.']],
    more: { archivedAt: at(30 * DAY) },
  },
]

/**
 * These three helpers are the sole link between a Tarnbot's project, chat, agent record and files:
 * ada gives tarnbot-ada, thread-tarnbot-ada and a folder named ada. Changing the pattern here
 * keeps all of them in step.
 */
const projectId = (key: string) => `tarnbot-${key}`
const chatId = (key: string) => `thread-tarnbot-${key}`
const folderOf = (key: string) => `${AGENT_PROJECTS_FOLDER}/${key}`
/**
 * Fixes now first and returns a function that turns minutes ago into an ISO timestamp.
 */
const agoFrom = (now: number) => (minutes: number) => new Date(now - minutes * MINUTE).toISOString()

/** Returns the projects of the sample Tarnbots, and their chats with the user. */
export function createSampleTarnbotProjectsAndChats(now: number): {
  /**
   * One per Tarnbot, in the same order as the threads.
   */
  projects: DesktopProject[]
  threads: Thread[]
} {
  const at = agoFrom(now)
  const all = tarnbotDefinitions(at)
  return {
    projects: all.map(({ key, name, minutesAgo }) => ({
      id: projectId(key),
      title: name,
      workspaceRoot: folderOf(key),
      kind: 'group',
      isPinned: false,
      createdAt: at(60 * DAY),
      updatedAt: at(minutesAgo),
    })),
    threads: all.map(({ key, name, model, minutesAgo, exchanges }) => {
      // The id here must equal the coordinatorThreadId in createSampleTarnbots, or the agent would
      // point to a chat that doesn't exist. Both come from chatId.
      const start = { id: chatId(key), projectId: projectId(key), title: name, cwd: folderOf(key), model }
      // Every chat gets its own builder. Its time is a number in milliseconds, unlike the ISO
      // strings used elsewhere.
      const chat = new ChatHistoryBuilder({ ...start, at: now - minutesAgo * MINUTE })
      for (const [message, reply] of exchanges) chat.addUserMessage(message).addReply(reply)
      return chat.buildThread()
    }),
  }
}

/**
 * Makes the agent records that go with the projects and chats above. Defaults come first, so the
 * named fields replace them. Every Tarnbot has an instructions document; notes are added only
 * where they are defined, and Moth gets a further document about fog. The workers use the same
 * model as the coordinator.
 */
export function createSampleTarnbots(now: number): ProjectAgent[] {
  const at = agoFrom(now)
  return tarnbotDefinitions(at).map(
    ({ key, name, icon, color, model, instructions, notes, minutesAgo, projects = [], more }) => ({
      ...newProjectAgentDefaults,
      agentKind: 'tarnbot',
      projectId: projectId(key),
      coordinatorThreadId: chatId(key),
      coordinatorName: name,
      coordinatorModelSelection: model,
      workerRouting: { modelSelection: model, environment: 'local' },
      coordinatorIcon: icon,
      coordinatorColor: color,
      linkedProjectIds: projects,
      documents: [
        { logicalPath: AGENT_INSTRUCTIONS_PATH, content: instructions, revision: 1, updatedAt: at(60 * DAY) },
        ...(notes
          ? [{ logicalPath: AGENT_NOTES_PATH, content: notes, revision: 3, updatedAt: at(minutesAgo) }]
          : []),
        ...(key === 'moth' ? [fogNotes(at(6 * 60))] : []),
      ],
      ...more,
    }),
  )
}

/**
 * Takes the finished timestamp, because now isn't known at module level.
 */
const fogNotes = (updatedAt: string) => ({
  logicalPath: 'knowledge/fog-1911.md',
  content:
    '# Fog in 1911\n\n| Month | Days |\n| --- | --- |\n| October | 6 |\n| November | 17 |\n| December | 9 |\n',
  revision: 2,
  updatedAt,
})

/** Creates the sample files in the Tarnbots' libraries. */
export function writeSampleTarnbotFiles(disk: DemoDisk): void {
  // Lies inside the project folder that folderOf gives, the same one that serves as the chat's
  // cwd.
  const library = `${folderOf('ada')}/library`
  // An existing library of Ada stops the whole function, so files that were edited or deleted
  // there stay as they are on a later start. The check stands for Moth's file too, which is then
  // not written either.
  if (disk.isFolder(library)) return
  disk.write(`${library}/letter-to-the-harbour.md`, '# To the harbour office\n\nThe lamp needs a new wick.\n')
  disk.write(`${library}/oil.csv`, 'day,litres\n2024-03-01,12\n2024-03-08,11\n')
  disk.write(`${library}/pictures/sunset.png`, createSunsetPng())
  disk.write(`${folderOf('moth')}/library/sources/1911.txt`, 'Wind NW, 6. Fog from four in the morning.\n')
}

export function createSampleRooms(now: number): ChatRoom[] {
  const at = agoFrom(now)
  // A null key means a line from the user. Spreading null adds nothing, so such a line has no
  // senderId at all.
  const line = (id: number, minutes: number, key: string | null, text: string) => ({
    id: `room-watch-line-${id}`,
    ...(key && { senderId: projectId(key) }),
    text,
    attachments: [],
    createdAt: at(minutes),
  })
  // The ages of the lines fall from 92 to 89 minutes, which keeps the list oldest first.
  return [
    {
      id: 'room-watch',
      name: 'The night watch',
      responder: 'lead',
      createdAt: at(9 * DAY),
      members: ['ada', 'moth'].map(key => ({ id: projectId(key), threadId: '', hidden: false })),
      lines: [
        line(1, 92, null, 'The lamp went out at four. Do we know why?'),
        line(2, 91, 'ada', 'The oil was full, so it was not that. @Moth, did the log note the wind?'),
        line(
          3,
          90,
          'moth',
          'North-west, 8, with gusts. In 1911 it went out on a night like that too, *twice*.',
        ),
        line(4, 89, 'ada', 'Then the shutter needs a new seal. The harbour shop has one for 4.20.'),
      ],
      deliveries: [],
      held: [],
    },
  ]
}

/** Creates a room of Ada and Moth with this many lines. Every fourth line is from the user. */
export function createLongSampleRoom(now: number, messageCount: number): ChatRoom {
  const at = agoFrom(now)
  const speakers = [undefined, projectId('ada'), projectId('moth'), projectId('ada')]
  const texts = [
    'How is the lamp tonight?',
    'Steady since sunset. The wick is good for **fifty hours** more:\n\n- oil: full\n- shutter: closed',
    'The log says so too. It doesn’t mention fog before `04:00`.',
    'Then nobody has to get up. I’ll check again at midnight and write it down.',
  ]
  // Lines are a minute apart and end one minute ago. With 10 lines, the first is 10 minutes old,
  // the last 1, and the room 11, so it is older than its first line. A count of 0 gives a room
  // without lines.
  return {
    id: `room-${messageCount}-lines`,
    name: `${messageCount} lines`,
    responder: 'lead',
    createdAt: at(messageCount + 1),
    members: ['ada', 'moth'].map(key => ({ id: projectId(key), threadId: '', hidden: false })),
    lines: Array.from({ length: messageCount }, (_, index) => ({
      id: `line-${index + 1}`,
      senderId: speakers[index % speakers.length],
      text: `No. ${index + 1}: ${texts[index % texts.length]}`,
      attachments: [],
      createdAt: at(messageCount - index),
    })),
    deliveries: [],
    held: [],
  }
}
