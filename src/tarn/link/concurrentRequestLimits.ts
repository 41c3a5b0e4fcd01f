// How many requests of each class may run at once. Searches in a large project must never delay a message or a "stop".
export type RequestClass = 'control' | 'standard' | 'interactive-read' | 'expensive-read' | 'import-scan'

/**
 * Because the type is a full Record, a class added to RequestClass doesn't compile until it gets a
 * number here. Each number belongs to one class, so two running searches use up "expensive-read"
 * and leave the 16 places of "control" untouched.
 */
export const WS_REQUEST_CLASS_LIMITS: Readonly<Record<RequestClass, number>> = {
  control: 16,
  standard: 12,
  'interactive-read': 6,
  'expensive-read': 2,
  'import-scan': 2,
}

/** Every tag that is not listed is "standard". */
const TAGS_BY_CLASS: Readonly<Record<Exclude<RequestClass, 'standard'>, readonly string[]>> = {
  control: [
    'server.getRuntimeStatus',
    'orchestration.dispatchCommand',
    'orchestration.settleTurnDispatch',
    'orchestration.listProviderDeliveryBlockers',
    'orchestration.reconcileProviderDelivery',
    'orchestration.prepareQuitResume',
    'terminal.write',
    'terminal.ackOutput',
    'terminal.resize',
    'terminal.close',
    'server.stopLocalServer',
    'automation.cancelRun',
    'automation.markRunRead',
    'automation.archiveRun',
    // Input for the computer's screen. As "control" requests, they never keep a silent socket open, which might deliver
    // a click much later.
    'computer.input.click',
    'computer.moveCursor',
    'computer.drag',
    'computer.input.scroll',
    'computer.input.key',
    'computer.typeText',
    'computer.setControlEnabled',
  ],
  'interactive-read': [
    'server.prewarmVoice',
    'server.transcribeVoice',
    'provider.listSkills',
    'provider.listSkillsCatalog',
    'provider.listPlugins',
    'provider.readPlugin',
  ],
  'import-scan': ['orchestration.listProjectImports'],
  'expensive-read': [
    'orchestration.loadProjectImportHistory',
    'orchestration.getSnapshot',
    'orchestration.getThreadDetailSnapshot',
    'orchestration.searchThreads',
    'orchestration.repairState',
    'orchestration.getTurnDiff',
    'orchestration.getFullThreadDiff',
    'orchestration.getInlineVisual',
    'orchestration.replayEvents',
    'projects.searchEntries',
    'projects.searchLocalEntries',
    'projects.searchContent',
    'projects.readFile',
    'projects.resolveWorkspaceFileReferences',
    'studio.listThreadOutputs',
    'filesystem.browse',
    'git.status',
    'git.readWorkingTreeDiff',
    'git.blameLine',
    'git.readFileAtRev',
    'git.listRecentCommits',
    'git.workingTreeDiffStats',
    'git.summarizeDiff',
    'git.pullRequestSnapshot',
    'server.getProviderUsageSnapshot',
    'server.listProviderUsage',
    'server.getDiagnostics',
    'server.generateThreadRecap',
    'server.generateAutomationIntent',
    'stats.getProfileStats',
    'stats.getProfileTokenStats',
    'stats.getRecap',
    'stats.getUsageAnalytics',
    'provider.compactThread',
    'provider.listCommands',
    'provider.listModels',
    'provider.listAgents',
  ],
}

/**
 * The lists above turned round, from tag to class, once when the module loads. A Map has no
 * inherited keys, so a tag such as "constructor" finds nothing, as it would not in a plain object.
 */
const classByTag = new Map<string, RequestClass>()
for (const [name, tags] of Object.entries(TAGS_BY_CLASS) as [RequestClass, readonly string[]][]) {
  // A tag in two lists would get the class of the later one, because `set` overwrites: under both
  // "control" and "expensive-read" it would drop from 16 places to 2. Keep each tag in one list.
  for (const tag of tags) classByTag.set(tag, name)
}

/**
 * Tags must match exactly, including case. "git.status" gives "expensive-read", while an unknown
 * or misspelt tag gives "standard" without any error, so a new heavy read has to be listed above
 * to be held to 2 at once.
 */
export function classifyWsRequest(requestTag: string): RequestClass {
  return classByTag.get(requestTag) ?? 'standard'
}
