// Sample calls of every method that screens can call, for tests that go through all of them.
import type { AutomationTask } from '@tarn/shared/automations/task'
import type { AppRef } from '../apps/appsListingTypes'
import type { CommandParams, ComputerCommandName } from '../methods/command'
import type { LibraryRow } from '../words/fileLibrary'

/** These methods resolve only when the computer has confirmed the stop, however long that takes. */
export const STOP_METHODS: ReadonlySet<string> = new Set([
  'session.cancel',
  'tarnbot.room.cancel',
  'automations.cancelRun',
] satisfies ComputerCommandName[])

/**
 * At least one call of each method, harmless ones first. A new method needs a row here, or this file doesn't compile.
 */
export function sampleMethodCalls(
  projectId: string,
  conversationId: string,
  chats: readonly string[],
): [ComputerCommandName, object][] {
  // Some methods take the id of the chat as `conversationId`, others as `threadId`. This object
  // and `inChat` carry the same id under the two names, and the type of each row decides which of
  // them fits.
  const chat = { conversationId }
  const inChat = { threadId: conversationId }
  // Both `session.start` calls spread this, so they share one thread id and one message id. The
  // first adds a project, the second has none and is marked as a retry.
  const begins = { threadId: 'new', messageId: 'm', text: 'Hello' }
  // `automations.importExternal` sends this whole record as the one entry of its `seen` list, not
  // just the id.
  const weather = {
    externalId: 'claude:weather',
    name: 'Weather at dawn',
    source: 'claude',
    scheduleHint: 'every day at 05:30',
    sourcePath: '/home/demo/.claude/schedules/weather.json',
  }
  // `as const` keeps the status as the literal 'modified' instead of a plain string. It also makes
  // `lines` a readonly empty tuple, which a mutable array type refuses, so the commit row sets
  // `lines` again with a fresh array.
  const lamp = { relative: 'lamp.ts', status: 'modified', additions: 0, deletions: 0, lines: [] } as const
  // The git state that the caller claims to have seen: on main, with an upstream, and neither
  // ahead nor behind. The commit, sync, pr and createBranch calls carry it. Staging, unstaging and
  // generating go without.
  const onMain = { branch: 'main', upstream: true, ahead: 0, behind: 0 }
  // The file rows share this one object, so a test that changes the params of one call changes
  // them for the others too. The path is relative and comes with its project. The second
  // `project.file` call shows the other form, an absolute path without a project.
  const path = { ref: { path: 'README.md', projectId } }
  // Preparing and submitting use the same report with the same id, in that order.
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
  // `automations.save` gets this twice, first without an id and then with the id 'task-lamp'. The
  // calls that read, enable and run a task name that same id, so a computer under test needs a
  // task with it if those calls are to find something.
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
  // The type annotation matters here and on the next two refs: without it `kind` would widen to a
  // plain string, and the object would no longer match one member of the union. This ref is used
  // both for details and for connecting.
  const linear: AppRef = { kind: 'connector', presetId: 'linear', connectorId: 'c' }
  // Its detail call adds a `projectId`, which the detail calls for the other kinds of app leave
  // out. `apps.setEnabled` takes the ref alone.
  const skill: AppRef = { kind: 'skill', provider: 'codex', name: 'night-log', path: '/none' }
  // The id joins the plugin's name and its marketplace with an @, so the three fields have to
  // change together. Details, connecting and enabling all use this ref.
  const plugin: AppRef = {
    kind: 'plugin',
    provider: 'claudeAgent',
    pluginId: 'code-review@official',
    pluginName: 'code-review',
    marketplacePath: null,
    marketplaceName: 'official',
  }
  // The mapped type demands a key for each command name and checks each row against the params of
  // its own method. An empty row also satisfies it but yields no call, as with
  // `session.resumeUsageAtReset` and `session.delete`, and `conversation.read` yields none when
  // `chats` is empty. The order of the keys is the order of the calls, so place a new row with
  // care for what the calls before it change and the calls after it need. The two spreads insert
  // their rows at the place where they stand.
  const table: { [Name in ComputerCommandName]: CommandParams<Name>[] } = {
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
    'project.placeOfChat': [inChat],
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
    ...tarnbotCalls,
    ...hubCalls,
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
    'pages.textCommentMutate': [{ op: 'delete', pageId: 'page-evening', commentId: 'none', seen: '' }],
    'pages.outputState': [{ outputId: 'output-tides', action: 'trash' }],

    'todos.add': [{ title: 'Oil the hinges' }],
    'todos.update': [{ id: 'todo-hinges', completed: true }],
    'todos.delete': [{ id: 'none', seen: { id: 'none', title: '', priority: 'none', createdAt: '' } }],
    'automations.save': [task, { ...task, id: 'task-lamp' }],
    'automations.setEnabled': [{ id: 'task-lamp', enabled: true }],
    'automations.runNow': [{ id: 'task-lamp' }],
    'automations.cancelRun': [{ runId: 'run-lamp-3' }],
    'automations.markRunRead': [{ runId: 'run-lamp-3' }],
    'automations.archiveRun': [{ runId: 'run-lamp-3' }],
    'automations.resolveProposal': [{ id: 'task-tides' }],
    'automations.importExternal': [{ seen: [weather] }],
    'automations.delete': [{ id: 'none', seen: {} as AutomationTask }],

    'library.createFolder': [{ title: 'Charts' }],
    'library.renameFolder': [{ id: 'none', title: 'Charts' }],
    'library.deleteFolder': [{ seen: { id: 'none', title: '', count: 0 } }],
    'library.favorite': [{ ids: ['none'], favorite: true }],
    'library.move': [{ ids: ['none'], folderId: null }],
    'library.rename': [{ id: 'none', title: 'Chart.png' }],
    'library.trash': [{ ids: ['none'] }],
    'library.restore': [{ ids: ['none'] }],
    'library.delete': [{ seen: [{ id: 'none' } as LibraryRow] }],
    'guestShare.create': [{ ...inChat, seen: null }],
    'guestShare.resolveMessage': [{ ...inChat, guestMessageId: 'm', decision: 'dismiss' }],
    'guestShare.close': [inChat],
    'project.gitAction': [
      { projectId, action: 'stageAll', paths: ['docs/灯塔.txt'] },
      { projectId, action: 'generate' },
      { projectId, action: 'commit', message: 'Light it', seen: onMain, files: [{ ...lamp, lines: [] }] },
      { projectId, action: 'sync', seen: onMain },
      { projectId, action: 'pr', seen: onMain },
      { projectId, action: 'createBranch', branch: 'lamp', seen: onMain },
      { projectId, action: 'unstageAll', paths: ['docs/灯塔.txt'] },
    ],
    'account.setProviderEnabled': [{ provider: 'codex', enabled: true }],
    'session.configure': [
      { ...chat, interactionMode: 'plan' },
      { conversationId: 'tarnbot:tarnbot-miso', harness: 'codex', model: 'gpt-6.2-astra' },
    ],
    'session.rename': [{ ...chat, title: 'Lamp' }],
    'session.pin': [{ ...chat, pinned: true }],
    'session.compact': [inChat],
    'provider.compactThread': [inChat],
    'session.fork': [chat],
    'conversation.send': [{ ...chat, text: 'Hello', retry: true, messageId: 'm' }],
    'session.start': [
      { ...begins, projectId, chosenNow: () => ({ workspaceMode: 'worktree' }) },
      { ...begins, retry: true, chosenNow: () => ({}) },
    ],
    'session.answerQuestion': [{ ...chat, requestId: 'q', reply: { kind: 'skipped' } }],
    'session.keepQuestionOpen': [{ ...chat, requestId: 'q' }],
    'session.resumeUsage': [{ ...chat, token: 't' }],
    'session.resumeUsageAtReset': [],
    'session.retry': [{ ...chat, turnId: 't', how: 'resend' }],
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
  // Makes one pair for each call, in table order. With `chats` set to ['a', 'b'], the single
  // `conversation.read` row becomes two pairs, one for each id, and `library.list` becomes one
  // pair with empty params and one with `deliveredOnly`. `Object.entries` gives the keys back as
  // plain strings, hence the cast. The link between a name and its params type ends here: callers
  // see the params only as an object.
  return Object.entries(table).flatMap(([name, all]) =>
    all.map((params): [ComputerCommandName, object] => [name as ComputerCommandName, params]),
  )
}

/**
 * The constants from here on are set when the module loads, after the function above is defined
 * but before anyone can usefully call it. A call while the module is still loading would throw.
 * This one must stay above `tarnbotCalls`, which spreads it at once.
 */
const ada = { tarnbotId: 'tarnbot-ada' }
/**
 * The room calls on an existing room all name this id, and `tarnbot.room.delete` comes after the
 * others, so that they still have a room to work on.
 */
const watch = { roomId: 'room-watch' }
/** Calls that pause, archive or delete a Tarnbot come last. */
const tarnbotCalls = {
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
  'tarnbot.update': [
    { ...ada, color: 'blue' },
    { ...ada, name: 'Ada L.', color: null, addProject: 'project-logbook' },
  ],
  'tarnbot.saveFile': [{ ...ada, file: 'memory' as const, text: 'Tea.', expectedHash: '1' }],
  'tarnbot.room.create': [{ name: '', memberIds: [ada.tarnbotId] }],
  'tarnbot.room.send': [{ ...watch, text: 'Hello' }],
  'tarnbot.room.update': [{ ...watch, memberIds: [ada.tarnbotId], expectedMemberIds: [ada.tarnbotId] }],
  'tarnbot.room.resumeMember': [{ ...watch, memberProjectId: ada.tarnbotId }],
  'tarnbot.room.cancel': [watch],
  'tarnbot.room.delete': [{ ...watch, seen: {} }],
  'tarnbot.pause': [ada],
  'tarnbot.resume': [ada],
  'tarnbot.archive': [ada],
  'tarnbot.unarchive': [ada],
  'tarnbot.reset': [ada],
  'tarnbot.delete': [{ ...ada, seen: {} }],
}

/**
 * The hub's id is not the id of its chat: calls that are about the chat use 'thread-tarnbot-moth'
 * instead. `projectHubs.configure` names a different hub altogether.
 */
const harbour = { hubId: 'tarnbot-moth' }
/**
 * Reading and writing name the same document. The write adds the new content and a revision number
 * to these two fields.
 */
const soul = { ...harbour, logicalPath: 'instructions.md' }
/**
 * These rows don't depend on the ids passed to `sampleMethodCalls`, so they can live outside it.
 * They have no type of their own and are checked only when the table spreads them, so a value that
 * needs a literal type must say `as const`, as `file` does in `tarnbotCalls`. Order matters:
 * linking comes before unlinking, pause before resume, archive before unarchive, and deletion is
 * last because the other calls need the hub.
 */
const hubCalls = {
  'projectHubs.list': [{ includeArchived: true }],
  'projectHubs.overview': [harbour],
  'projectHubs.workLines': [{ ...harbour, chatId: 'thread-tarnbot-moth' }],
  'projectHubs.readDocument': [soul],
  'projectHubs.create': [{ name: 'Quay', instructions: '', goal: 'Ship it' }],
  'projectHubs.configure': [{ hubId: 'hub-season', name: 'Quay' }],
  'projectHubs.linkProject': [{ ...harbour, linkedProjectId: 'project-logbook' }],
  'projectHubs.unlinkProject': [{ ...harbour, linkedProjectId: 'project-logbook' }],
  'projectHubs.writeDocument': [{ ...soul, content: 'Tea.', revision: 1 }],
  'projectHubs.hubOf': [{ threadId: 'thread-tarnbot-moth' }],
  'projectHubs.restIn': [{ conversationId: 'thread-tarnbot-moth', since: 0 }],
  'projectHubs.pinThread': [{ threadId: 'thread-tarnbot-moth', pinned: true }],
  'projectHubs.pause': [harbour],
  'projectHubs.resume': [harbour],
  'projectHubs.archive': [harbour],
  'projectHubs.unarchive': [harbour],
  'projectHubs.restart': [harbour],
  'projectHubs.delete': [{ ...harbour, confirmName: 'Moth', seen: {} }],
}
