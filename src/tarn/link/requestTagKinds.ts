// What each request does on the computer, and therefore what may be done if its response is lost. A new request needs a
// row here, or the code that sends it doesn't compile.

/**
 * - "reads" data. May be repeated at any time.
 * - "makes" something new, or changes only the version that the request names. May be repeated until the outcome is
 * known, as long as the change isn't there yet.
 * - "sets" the state of something, or starts an action. If it were sent late or twice, it would undo newer changes or
 * repeat the action. So it is sent promptly or not at all, and never repeated. If the response is lost, the phone
 * checks the current state.
 * - "replaces" is like "sets", but may affect more than the user saw, because others may have added to the item or
 * replaced it. It says what the user saw, and is sent only while that is still true.
 */
type RequestKind = 'reads' | 'makes' | 'sets' | 'replaces'

/**
 * How late a request may be sent if the user expects it to happen at once. A phone that just woke up can reconnect
 * within this time, and the user is still looking at the button.
 */
export const MAX_SEND_DELAY_MS = 8000

export const REQUEST_KIND_BY_TAG = {
  'automation.archiveRun': 'sets',
  'automation.cancelRun': 'sets',
  'automation.create': 'makes',
  'automation.delete': 'replaces',
  'automation.discoverExternal': 'reads',
  'automation.getMemory': 'reads',
  'automation.getUsage': 'reads',
  'automation.importExternal': 'sets',
  'automation.list': 'reads',
  'automation.markRunRead': 'sets',
  'automation.resolveProposal': 'sets',
  'automation.runNow': 'sets',
  'automation.subscribe': 'reads',
  'automation.update': 'replaces',
  'computer.drag': 'sets',
  'computer.getState': 'reads',
  'computer.getStatus': 'reads',
  'computer.input.click': 'sets',
  'computer.input.key': 'sets',
  'computer.input.scroll': 'sets',
  'computer.listWindows': 'reads',
  'computer.moveCursor': 'sets',
  'computer.setControlEnabled': 'sets',
  'computer.typeText': 'sets',
  'computerHistory.listApplications': 'reads',
  'computerHistory.listHistory': 'reads',
  'computerHistory.listSuggestions': 'reads',
  'git.checkout': 'sets',
  'git.createBranch': 'sets',
  'git.createDetachedWorktree': 'sets',
  'git.listBranches': 'reads',
  'git.pull': 'sets',
  'git.readWorkingTreeDiff': 'reads',
  'git.runStackedAction': 'sets',
  'git.stageFiles': 'sets',
  'git.status': 'reads',
  'git.summarizeDiff': 'reads',
  'git.unstageFiles': 'sets',
  'guestShare.close': 'sets',
  'guestShare.create': 'replaces',
  'guestShare.resolveMessage': 'sets',
  'guestShare.subscribe': 'reads',
  'library.createFolder': 'makes',
  'library.delete': 'replaces',
  'library.deleteFolder': 'replaces',
  'library.favorite': 'sets',
  'library.list': 'reads',
  'library.move': 'sets',
  'library.rename': 'sets',
  'library.renameFolder': 'sets',
  'library.restore': 'sets',
  'library.sync': 'reads',
  'library.trash': 'sets',
  /** The kind of each command is defined in `commandOutcomes.ts`. */
  'orchestration.dispatchCommand': 'makes',
  'orchestration.getInlineVisual': 'reads',
  'orchestration.getShellSnapshot': 'reads',
  'orchestration.getThreadDetailSnapshot': 'reads',
  'orchestration.listProviderDeliveryBlockers': 'reads',
  'orchestration.searchThreads': 'reads',
  'orchestration.subscribeShell': 'reads',
  'orchestration.subscribeThread': 'reads',
  'pageTypes.read': 'reads',
  'pages.comments': 'reads',
  'pages.drafts': 'reads',
  'pages.draftsMutate': 'sets',
  'pages.list': 'reads',
  'pages.mutate': 'makes',
  'pages.outputState': 'sets',
  'pages.outputs': 'reads',
  'pages.read': 'reads',
  'pages.spaces': 'reads',
  'pages.textCommentMutate': 'makes',
  'pages.textComments': 'reads',
  'pages.versions': 'reads',
  'projectAgent.archive': 'sets',
  'projectAgent.configure': 'replaces',
  'projectAgent.delete': 'replaces',
  'projectAgent.getOverview': 'reads',
  'projectAgent.library.list': 'reads',
  'projectAgent.linkProject': 'sets',
  'projectAgent.listDocuments': 'reads',
  'projectAgent.listSummaries': 'reads',
  'projectAgent.pause': 'sets',
  'projectAgent.readDocument': 'reads',
  'projectAgent.restartCoordinator': 'sets',
  'projectAgent.resume': 'sets',
  'projectAgent.subscribe': 'reads',
  'projectAgent.unarchive': 'sets',
  'projectAgent.unlinkProject': 'sets',
  'projectAgent.writeDocument': 'makes',
  'projects.createLocalFilePreviewGrant': 'reads',
  'projects.listDirectories': 'reads',
  'projects.readFile': 'reads',
  'projects.resolveWorkspaceFileReferences': 'reads',
  'projects.searchContent': 'reads',
  'projects.searchEntries': 'reads',
  'provider.addMarketplace': 'sets',
  'provider.compactThread': 'sets',
  'provider.getCatalogSnapshot': 'reads',
  'provider.getComposerCapabilities': 'reads',
  'provider.installPlugin': 'sets',
  'provider.listCommands': 'reads',
  'provider.listModels': 'reads',
  'provider.listPlugins': 'reads',
  'provider.listSkillsCatalog': 'reads',
  'provider.readPlugin': 'reads',
  'provider.readSkill': 'reads',
  'provider.removeMarketplace': 'sets',
  'provider.setPluginEnabled': 'sets',
  'provider.uninstallPlugin': 'sets',
  'provider.upgradeMarketplace': 'sets',
  'server.beginServicePluginQrAuth': 'reads',
  'server.connectMcpConnector': 'sets',
  'server.disconnectMcpConnector': 'sets',
  'server.generateThreadRecap': 'reads',
  'server.getConfig': 'reads',
  'server.getEnvironment': 'reads',
  'server.getMcpConnectorSetup': 'reads',
  'server.getServicePluginAuthStatus': 'reads',
  'server.getSettings': 'reads',
  'server.listAuthClients': 'reads',
  'server.listAuthPairingLinks': 'reads',
  'server.listMcpConnectorTools': 'reads',
  'server.listMcpConnectors': 'reads',
  'server.listProviderUsage': 'reads',
  'server.listTarnServicePlugins': 'reads',
  'server.logoutServicePluginAuth': 'sets',
  'server.pollServicePluginQrAuth': 'reads',
  'server.prepareDevsReport': 'reads',
  'server.refreshProviders': 'reads',
  'server.revokeAuthClient': 'sets',
  'server.revokeAuthPairingLink': 'sets',
  'server.revokeOtherAuthClients': 'sets',
  'server.setTarnServicePluginInstalled': 'sets',
  'server.submitDevsReport': 'makes',
  'server.subscribeProviderStatuses': 'reads',
  'server.tarnAccount.session': 'reads',
  'server.tarnCloudAccount.state': 'reads',
  'server.tarnEnterpriseKey.state': 'reads',
  'server.updateSettings': 'sets',
  'tarnApps.connect': 'sets',
  'tarnApps.connectFields': 'reads',
  'tarnApps.disconnect': 'sets',
  'tarnApps.getStatus': 'reads',
  'tarnApps.listConnections': 'reads',
  'tarnApps.listToolkits': 'reads',
  'tarnbotRoom.cancel': 'sets',
  'tarnbotRoom.create': 'makes',
  'tarnbotRoom.delete': 'replaces',
  'tarnbotRoom.get': 'reads',
  'tarnbotRoom.list': 'reads',
  'tarnbotRoom.resumeMember': 'sets',
  'tarnbotRoom.send': 'makes',
  'tarnbotRoom.update': 'replaces',
  'todo.create': 'makes',
  'todo.delete': 'replaces',
  'todo.list': 'reads',
  'todo.subscribe': 'reads',
  'todo.update': 'sets',
} as const satisfies Record<string, RequestKind>

type RequestTagOfKind<Kind extends RequestKind> = {
  [Tag in keyof typeof REQUEST_KIND_BY_TAG]: (typeof REQUEST_KIND_BY_TAG)[Tag] extends Kind ? Tag : never
}[keyof typeof REQUEST_KIND_BY_TAG]

export type ReadTag = RequestTagOfKind<'reads'>
export type MakeTag = RequestTagOfKind<'makes'>
export type SetTag = RequestTagOfKind<'sets'>
/**
 * "pages.textCommentMutate" is also a `MakeTag`, because it can save a comment on a page or delete one with its
 * replies.
 */
export type ReplaceTag = RequestTagOfKind<'replaces'> | 'pages.textCommentMutate'

export const READ_ONLY_REQUEST_TAGS = (
  Object.keys(REQUEST_KIND_BY_TAG) as (keyof typeof REQUEST_KIND_BY_TAG)[]
).filter((tag): tag is ReadTag => REQUEST_KIND_BY_TAG[tag] === 'reads')
