// Every word of the vocabulary, asked of a computer whose answers are odd: spoiled copies of the demo desktop's own.
import { type DemoDesktop, randomFrom, startDemoDesktop } from '@tarn/demo-desktop'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { catalogShape } from '../adapter/catalogShape'
import { TarnAdapter } from '../adapter/tarnAdapter'
import type { AppRef } from '../apps/records'
import { type Clock, systemClock } from '../clock'
import type { DesktopLink } from '../link/desktopLink'
import { TarnRpcError } from '../link/failures'
import { TarnLink } from '../link/TarnLink'
import { keptCatalog } from '../models/keptCatalog'
import { parsePairingLink } from '../pairing/pairingLink'
import { redeemPairingLink } from '../pairing/redeem'
import { read, type Shape } from '../shapes/shapes'
import { settle } from '../testing/manualClock'
import { nodeNetwork } from '../testing/nodeNetwork'
import { Recording } from '../testing/recordedLink'
import { spoiled } from '../testing/spoiled'
import { turnsShape } from '../turns/turnShape'
import { deviceRows } from '../usage/devices'
import { usageCards } from '../usage/usageRows'
import { FEATURE_MODULES } from './featureModules'
import type { CommandName, ParamsOf, ReplyOf } from './vocabulary'

const seed = Number(process.env.SEED) || Math.floor(Math.random() * 1e9)
const ROUNDS = 40

const recording = new Recording()
let desktop: DemoDesktop
let chats: string[] = []
let words: [CommandName, object][] = []

beforeAll(async () => {
  desktop = await startDemoDesktop({ speed: 50 })
  const network = nodeNetwork(systemClock)
  const credentials = await redeemPairingLink(
    network,
    parsePairingLink(await desktop.newPairingLink()),
    'Test',
  )
  const link = new TarnLink(network, credentials)
  const adapter = adapterOver(recording.hear(link), systemClock)
  const { projects, sessions } = await said(adapter, 'workspace.list', {})
  const session = sessions.find(({ projectId }) =>
    projects.some(({ id, container }) => id === projectId && !container),
  )
  if (!session) throw new Error('The demo desktop has no chat in a project')
  chats = sessions.map(({ id }) => id)
  words = wordsAbout(session.projectId, session.id)
  for (const [name, params] of words) await adapter.request(name, params).catch(expectPlainFailure)
  adapter.dispose()
}, 60_000)

afterAll(() => desktop.close())

/** Each word once or more, the harmless ones first. A new word has its line here, or this doesn't compile. */
function wordsAbout(projectId: string, conversationId: string): [CommandName, object][] {
  const chat = { conversationId }
  const inChat = { threadId: conversationId }
  const onMain = { branch: 'main', ahead: 0 }
  const path = { ref: { path: 'README.md', projectId } }
  const report = {
    id: 'report',
    text: 'It stops',
    feedbackContext: {
      appVersion: '1',
      platform: 'web',
      language: 'en',
      category: 'bug',
      provider: null,
      model: null,
    },
  }
  const task = {
    projectId,
    name: 'Tides',
    prompt: 'Tell the tides.',
    schedule: { type: 'daily', timeOfDay: '07:30', timezone: 'UTC' },
    enabled: true,
    runtimeMode: 'approval-required',
    worktreeMode: 'auto',
    acknowledgedRisks: [],
  }
  const linear: AppRef = { kind: 'connector', presetId: 'linear', connectorId: 'c' }
  const skill: AppRef = { kind: 'skill', provider: 'codex', name: 'night-log', path: '/none' }
  const plugin: AppRef = {
    kind: 'plugin',
    provider: 'claudeAgent',
    pluginId: 'code-review@official',
    pluginName: 'code-review',
    marketplacePath: null,
    marketplaceName: 'official',
  }
  const table: { [Name in CommandName]: ParamsOf<Name>[] } = {
    'workspace.list': [{}],
    'sessions.list': [{ projectId }],
    'sessions.search': [{ query: 'lamp' }],
    'conversation.read': chats.map(id => ({ conversationId: id })),
    'conversation.older': [chat],
    'conversation.isThere': [chat],
    'models.list': [{ projectId, conversationId }],
    'accounts.usage': [{ provider: 'codex' }],
    'session.delivery': [chat],
    'visual.get': [{ ...inChat, visualId: 'tide' }],
    'orchestration.getInlineVisual': [{ ...inChat, visualId: 'tide' }],
    'commands.list': [{ projectId }],
    'provider.listCommands': [{ projectId }],
    'project.branches': [{ projectId }],
    'project.worktrees': [{ projectId }],
    'project.changes': [{ projectId }],
    'project.git': [{ projectId }],
    'project.resolveFiles': [{ projectId, paths: ['README.md', 'none'] }],
    'project.file': [path, { ref: { path: '/etc/hostname' } }],
    'project.files': [{ projectId }, { projectId, path: 'src' }],
    'project.search': [{ projectId, query: 'lamp' }],
    'media.source': [path, { ref: { libraryId: 'none' } }],
    'media.localHtmlPreview': [path],
    'media.localPdfViewer': [path],
    'media.localDocPreview': [path],
    'media.localPreviewSession': [{ url: 'http://localhost:1' }],
    'library.list': [{}, { deliveredOnly: true }],
    'library.sync': [{}],
    'media.downloadSource': [path],
    'media.info': [path],
    'account.overview': [{}],
    'account.usage': [{}],
    'account.providers': [{}, { refresh: true }],
    'account.devices': [{}],
    'chat.recap': [{ ...inChat, material: 'We lit the lamp.' }],
    'chat.guestShare': [inChat],
    'server.prepareDevsReport': [report],
    'server.submitDevsReport': [report],
    'apps.list': [{ source: 'connectors' }, { source: 'skills' }, { source: 'apps' }, { source: 'plugins' }],
    'apps.detail': [
      { ref: { kind: 'app', slug: 'stripe', connectionId: null }, signIn: 'fields' },
      { ref: linear, connected: true },
      { ref: { kind: 'service', pluginId: 'douyin' } },
      { ref: plugin },
      { ref: skill, projectId },
    ],
    'apps.connectorSetup': [{}],
    'apps.addConnector': [{ request: { url: 'https://mcp.example.com/mcp' } }],
    'apps.connect': [
      { ref: { kind: 'app', slug: 'gmail', connectionId: null } },
      { ref: linear },
      { ref: { kind: 'service', pluginId: 'douyin' } },
      { ref: { kind: 'official', pluginId: 'tarn-guide@tarn-official' } },
      { ref: plugin },
    ],
    'apps.setEnabled': [
      { ref: plugin, enabled: true },
      { ref: skill, enabled: true },
    ],
    'apps.disconnect': [{ ref: { kind: 'official', pluginId: 'tarn-guide@tarn-official' } }],
    'apps.addMarketplace': [{ source: 'lighthouse/almanac' }],
    'apps.upgradeMarketplace': [{}],
    'apps.removeMarketplace': [{ marketplaceName: 'none' }],
    'apps.serviceAuthStatus': [{ pluginId: 'douyin' }],
    'apps.serviceQrBegin': [{ pluginId: 'douyin' }],
    'apps.serviceQrPoll': [{ pluginId: 'douyin' }],
    'apps.serviceAuthLogout': [{ pluginId: 'douyin' }],
    'apps.dismissSuggestion': [{ pluginId: 'linear', dismissed: true }],
    ...tarnbotWords,
    ...hubWords,
    'device.push': [{}],
    'device.leave': [{}],
    'todos.list': [{}],
    'automations.list': [{}],
    'automations.targets': [{}],
    'automations.tarnbot': [{ tarnbotId: projectId }],
    'automations.memory': [{ id: 'task-lamp' }],
    'automations.usage': [{ id: 'task-lamp' }],
    'automations.discoverExternal': [{}],
    'computer.getStatus': [{}],
    'computer.listWindows': [{}],
    'computer.getState': [{ includeScreenshot: true }],
    'computerHistory.listHistory': [{ limit: 10 }],
    'computerHistory.listSuggestions': [{}],
    'computerHistory.listApplications': [{}],

    'pages.spaces': [{}],
    'pages.list': [{ includeTrashed: true }],
    'pages.read': [{ pageId: 'page-evening' }, { pageId: 'page-visitors', revision: 1 }],
    'pageTypes.read': [{ pageId: 'page-hours' }],
    'pages.outputs': [{}],
    'pages.versions': [{ pageId: 'page-evening', limit: 30 }],
    'pages.comments': [{ pageId: 'page-evening' }],
    'pages.textComments': [{ pageId: 'page-evening' }],
    'pages.drafts': [{ pageId: 'page-evening' }],
    'space.libraryText': [{ root: '/home/demo/lighthouse', path: 'README.md' }],
    'pageApps.list': [{}],
    'pageApps.read': [{ appId: 'app-ships' }],

    'pages.mutate': [{ op: 'create', title: 'Fog' }],
    'pages.draftsMutate': [{ pageId: 'page-evening', draftIds: ['draft-battery'], action: 'discard' }],
    'pages.textCommentMutate': [{ op: 'delete', pageId: 'page-evening', commentId: 'none' }],
    'pages.outputState': [{ outputId: 'output-tides', action: 'trash' }],

    'todos.add': [{ title: 'Oil the hinges' }],
    'todos.update': [{ id: 'todo-hinges', completed: true }],
    'todos.delete': [{ id: 'none' }],
    'automations.save': [task, { ...task, id: 'task-lamp' }],
    'automations.setEnabled': [{ id: 'task-lamp', enabled: true }],
    'automations.runNow': [{ id: 'task-lamp' }],
    'automations.cancelRun': [{ runId: 'run-lamp-3' }],
    'automations.markRunRead': [{ runId: 'run-lamp-3' }],
    'automations.archiveRun': [{ runId: 'run-lamp-3' }],
    'automations.resolveProposal': [{ id: 'task-tides' }],
    'automations.importExternal': [{}],
    'automations.delete': [{ id: 'none' }],

    'library.createFolder': [{ title: 'Charts' }],
    'library.renameFolder': [{ id: 'none', title: 'Charts' }],
    'library.deleteFolder': [{ id: 'none' }],
    'library.favorite': [{ ids: ['none'], favorite: true }],
    'library.move': [{ ids: ['none'], folderId: null }],
    'library.rename': [{ id: 'none', title: 'Chart.png' }],
    'library.trash': [{ ids: ['none'] }],
    'library.restore': [{ ids: ['none'] }],
    'library.delete': [{ ids: ['none'] }],
    'guestShare.create': [inChat],
    'guestShare.resolveMessage': [{ ...inChat, guestMessageId: 'm', decision: 'dismiss' }],
    'guestShare.close': [inChat],
    'project.gitAction': [
      { projectId, action: 'stageAll' },
      { projectId, action: 'generate' },
      { projectId, action: 'commit', message: 'Light it', seen: onMain, files: ['lamp.ts'] },
      { projectId, action: 'sync', seen: onMain },
      { projectId, action: 'pr', seen: onMain },
      { projectId, action: 'createBranch', branch: 'lamp' },
      { projectId, action: 'unstageAll' },
    ],
    'account.setProviderEnabled': [{ provider: 'codex', enabled: true }],
    'session.configure': [{ ...chat, interactionMode: 'plan' }],
    'session.rename': [{ ...chat, title: 'Lamp' }],
    'session.pin': [{ ...chat, pinned: true }],
    'session.compact': [inChat],
    'provider.compactThread': [inChat],
    'session.fork': [chat],
    'conversation.send': [{ ...chat, text: 'Hello', retry: true, messageId: 'm' }],
    'session.start': [
      { projectId, text: 'Hello', workspaceMode: 'worktree' },
      { text: 'Hello', retry: true },
    ],
    'session.answerQuestion': [{ ...chat, requestId: 'q', reply: { kind: 'skipped' } }],
    'session.keepQuestionOpen': [{ ...chat, requestId: 'q' }],
    'session.resumeUsage': [{ ...chat, token: 't' }],
    'session.resumeUsageAtReset': [],
    'session.retry': [{ ...chat, how: 'resend' }],
    'session.editAndResend': [{ ...chat, messageId: 'm', text: 'Again' }],
    'session.stopTask': [{ ...chat, taskId: 't' }],
    'session.cancel': [chat],
    'computer.moveCursor': [{ x: 9, y: 9 }],
    'computer.input.click': [{ x: 9, y: 9 }],
    'computer.drag': [{ from: { x: 9, y: 9 }, to: { x: 20, y: 9 } }],
    'computer.input.scroll': [{ x: 9, y: 9, deltaX: 0, deltaY: 9 }],
    'computer.input.key': [{ key: 'tab' }],
    'computer.typeText': [{ text: 'ahoy' }],
    'attachment.upload': [{ ...chat, attachment: { name: 'a.txt', mimeType: 'text/plain', data: 'aGk=' } }],
    'attachment.cancel': [{ attachmentId: 'a' }],
    'account.revokeDevice': [{ id: 'none' }],
    'account.revokePairingLink': [{ id: 'none' }],
    'account.revokeOtherDevices': [{}],
    'session.archive': [chat],
    'session.delete': [],
  }
  return Object.entries(table).flatMap(([name, all]) =>
    all.map((params): [CommandName, object] => [name as CommandName, params]),
  )
}

const ada = { tarnbotId: 'tarnbot-ada' }
const watch = { roomId: 'room-watch' }
/** What changes a life comes last. */
const tarnbotWords = {
  'tarnbot.archived': [{}],
  'tarnbot.profile': [ada],
  'tarnbot.file': [
    { ...ada, file: 'soul' as const },
    { ...ada, file: 'memory' as const },
  ],
  'tarnbot.library': [ada, { ...ada, path: 'charts' }],
  'tarnbot.document': [{ documentId: 'doc:tarnbot-ada:notes.md' }, { documentId: 'lib:tarnbot-ada:a.ts' }],
  'tarnbot.rooms': [{}],
  'tarnbot.room': [watch],
  'tarnbot.create': [{ name: 'Bo', instructions: 'Help.' }],
  'tarnbot.update': [{ ...ada, name: 'Ada L.', color: null, addProject: 'project-logbook' }],
  'tarnbot.saveFile': [{ ...ada, file: 'memory' as const, text: 'Tea.', expectedHash: '1' }],
  'tarnbot.room.create': [{ name: '', memberIds: [ada.tarnbotId] }],
  'tarnbot.room.send': [{ ...watch, text: 'Hello' }],
  'tarnbot.room.update': [
    { ...watch, memberIds: [ada.tarnbotId], expectedMemberIds: [ada.tarnbotId], responder: 'lead' },
  ],
  'tarnbot.room.resumeMember': [{ ...watch, memberProjectId: ada.tarnbotId }],
  'tarnbot.room.cancel': [watch],
  'tarnbot.room.delete': [watch],
  'tarnbot.pause': [ada],
  'tarnbot.resume': [ada],
  'tarnbot.archive': [ada],
  'tarnbot.unarchive': [ada],
  'tarnbot.reset': [ada],
  'tarnbot.delete': [ada],
}

const harbour = { hubId: 'tarnbot-moth' }
const soul = { ...harbour, logicalPath: 'instructions.md' }
const hubWords = {
  'projectHubs.list': [{ includeArchived: true }],
  'projectHubs.overview': [harbour],
  'projectHubs.workLines': [{ ...harbour, chatId: 'thread-tarnbot-moth' }],
  'projectHubs.readDocument': [soul],
  'projectHubs.create': [{ name: 'Quay', instructions: '', goal: 'Ship it' }],
  'projectHubs.configure': [{ ...harbour, name: 'Quay' }],
  'projectHubs.linkProject': [{ ...harbour, linkedProjectId: 'project-logbook' }],
  'projectHubs.unlinkProject': [{ ...harbour, linkedProjectId: 'project-logbook' }],
  'projectHubs.writeDocument': [{ ...soul, content: 'Tea.', revision: 1 }],
  'projectHubs.pinThread': [{ threadId: 'thread-tarnbot-moth', pinned: true }],
  'projectHubs.pause': [harbour],
  'projectHubs.resume': [harbour],
  'projectHubs.archive': [harbour],
  'projectHubs.unarchive': [harbour],
  'projectHubs.restart': [harbour],
  'projectHubs.delete': [{ ...harbour, confirmName: 'Moth' }],
}

/** Waits end at once: an answer that is lost must not hold the test. */
const hasty: Clock = {
  now: () => systemClock.now(),
  after: (ms, run) => systemClock.after(ms / 2000, run),
  every: () => () => {},
}

function adapterOver(link: DesktopLink, clock: Clock, change = (value: unknown) => value): TarnAdapter {
  const phone = {
    clock,
    newId: () => crypto.randomUUID(),
    openLink: () => link,
    memoryOf: () => ({ read: () => null, keep: () => {} }),
    fetch: async () => new Response('odd'),
    upload: async () => ({ status: 200, text: JSON.stringify(change({ id: 'file', name: 'a.txt' })) }),
  }
  return new TarnAdapter({ origin: desktop.origin, bearer: 'secret' }, phone, () => FEATURE_MODULES)
}

async function said<Name extends CommandName>(
  adapter: TarnAdapter,
  name: Name,
  params: ParamsOf<Name>,
): Promise<ReplyOf<Name>> {
  return (await adapter.request(name, params as object)) as ReplyOf<Name>
}

/** They wait for the computer's word as long as it takes. */
const STOPS: ReadonlySet<string> = new Set([
  'session.cancel',
  'tarnbot.room.cancel',
  'automations.cancelRun',
] satisfies CommandName[])

/** What the user is told. Anything else is a fault of the phone's own. */
function expectPlainFailure(failure: unknown): void {
  if (!(failure instanceof TarnRpcError)) throw failure
}

test(`an odd answer to any question is a plain failure at worst (seed ${seed})`, async () => {
  const random = randomFrom(seed)
  for (let round = 0; round < ROUNDS; round++) {
    const change = (value: unknown) => spoiled(value, random)
    const adapter = adapterOver(recording.replay(change), hasty, change)
    for (const [name, params] of words) {
      const asked = adapter.request(name, params).catch(expectPlainFailure)
      const reply = await (STOPS.has(name) ? Promise.race([asked, settle()]) : asked)
      if (!reply) continue
      if (name === 'account.devices') deviceRows((reply as ReplyOf<'account.devices'>).devices)
      if (name === 'account.usage') usageCards((reply as ReplyOf<'account.usage'>).snapshots)
    }
    adapter.dispose()
  }
}, 60_000)

interface Snapshot {
  [list: string]: unknown
  thread?: Record<string, unknown>
}

test(`an odd record costs itself and nothing beside it (seed ${seed})`, async () => {
  const random = randomFrom(seed)
  /** With one odd item in one of these lists. */
  const oneOdd = (value: unknown, lists: readonly string[]) => {
    const copy = structuredClone(value) as { snapshot?: Snapshot }
    const holder = copy.snapshot?.thread ?? copy.snapshot
    const items = holder?.[lists[Math.floor(random() * lists.length)] ?? '']
    if (!Array.isArray(items) || items.length === 0) return copy
    const place = Math.floor(random() * items.length)
    items[place] = spoiled(items[place], random)
    return copy
  }
  const sound = adapterOver(
    recording.replay(value => value),
    hasty,
  )
  const { sessions, projects } = await said(sound, 'workspace.list', {})
  for (let round = 0; round < ROUNDS; round++) {
    const conversationId = chats[round % chats.length] ?? ''
    const adapter = adapterOver(
      recording.replay((value, tag) => {
        if (tag === 'orchestration.subscribeShell') return oneOdd(value, ['projects', 'threads'])
        return tag === 'orchestration.subscribeThread' ? oneOdd(value, ['messages', 'activities']) : value
      }),
      hasty,
    )
    const lists = await said(adapter, 'workspace.list', {})
    // A chat goes with its project.
    const left = sessions.filter(({ projectId }) => lists.projects.some(({ id }) => id === projectId))
    expect(lists.sessions.length).toBeGreaterThanOrEqual(left.length - 1)
    expect(lists.projects.length).toBeGreaterThanOrEqual(projects.length - 1)
    const whole = await said(sound, 'conversation.read', { conversationId })
    const read = await said(adapter, 'conversation.read', { conversationId })
    expect(read.messages.length).toBeGreaterThanOrEqual(whole.messages.length - 1)
    adapter.dispose()
  }
}, 60_000)

test('what the phone keeps of a computer is found again whole', async () => {
  const adapter = adapterOver(
    recording.replay(value => value),
    hasty,
  )
  const isFoundWhole = (shape: Shape<unknown>, kept: unknown) => {
    const stored: unknown = JSON.parse(JSON.stringify(kept))
    expect(read(shape, stored, 'test')).toBe(stored)
  }
  isFoundWhole(catalogShape, await said(adapter, 'workspace.list', {}))
  isFoundWhole(keptCatalog, await said(adapter, 'models.list', {}))
  for (const conversationId of chats) {
    const { turns } = await said(adapter, 'conversation.read', { conversationId })
    isFoundWhole(turnsShape, turns)
  }
})
