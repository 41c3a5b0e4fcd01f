// Tests the methods for hubs against a demo desktop whose agents really work.
import { type DemoDesktop, startDemoDesktop } from '@tarn/demo-desktop'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import type { TarnAdapter } from '../adapter/tarnAdapter'
import { systemClock, withTimeout } from '../clock'
import { connectionLostError } from '../link/requestErrors'
import { pairedAdapter } from '../testing/pairedAdapter'
import { sampleProject, sampleThread } from '../testing/sampleThreads'
import { ScriptedComputer } from '../testing/scriptedComputer'
import type { RunCommand } from './command'
import { projectHubsModule } from './projectHubMethods'

/**
 * `vi.waitFor` gives up after one second by default, which is short for agents that work through
 * several steps and for lists that arrive later.
 */
const WAIT_OPTIONS = { timeout: 8000 }

/**
 * One desktop and one adapter serve all tests up to the scripted ones, so hubs stay behind for
 * later tests. The first test expects an exact list of names and therefore needs a desktop without
 * other created hubs.
 */
let desktop: DemoDesktop
let adapter: TarnAdapter
/**
 * Reads `adapter` at the time of the call, because `beforeAll` assigns it only after this function
 * is defined.
 */
const callMethod = ((name, params, commandId) =>
  adapter.request(name, params as object, commandId)) as RunCommand

beforeAll(async () => {
  desktop = await startDemoDesktop({ speed: 50 })
  adapter = await pairedAdapter(desktop)
}, 60_000)

afterAll(async () => {
  adapter.dispose()
  await desktop.close()
})

/**
 * The name is also the command id, and one command id always creates the same hub. Each call
 * therefore needs a name of its own. `isAsWished` is dropped here, so a goal that wasn't saved
 * shows up only where a test reads the configuration.
 */
const createHub = async (name: string) => {
  const { hubId } = await callMethod(
    'projectHubs.create',
    { name, instructions: 'Split the work.', goal: 'Light' },
    name,
  )
  return hubId
}
/** Returns the names of the hubs that these tests have created. */
const listHubNames = async (includeArchived = false) =>
  (await callMethod('projectHubs.list', { includeArchived })).hubs
    .filter(({ id }) => !id.startsWith('hub-'))
    .map(({ name }) => name)

test('a hub is created as requested, and can be archived and deleted', async () => {
  const hubId = await createHub('Harbour')
  expect(await listHubNames()).toEqual(['Harbour'])
  expect(await callMethod('projectHubs.overview', { hubId })).toMatchObject({
    name: 'Harbour',
    config: { goal: 'Light' },
  })
  await callMethod('projectHubs.archive', { hubId })
  expect([await listHubNames(), await listHubNames(true)]).toEqual([[], ['Harbour']])
  // A blank name is trimmed to nothing and refused before a request is sent, so the hub is still
  // there for the real deletion below.
  await expect(callMethod('projectHubs.delete', { hubId, confirmName: ' ', seen: {} })).rejects.toThrow(
    'Enter the project name',
  )
  await callMethod('projectHubs.delete', { hubId, confirmName: 'Harbour', seen: {} })
  expect(await listHubNames(true)).toEqual([])
})

test('deleting a hub succeeds if it was already deleted at the computer', async () => {
  const confirmName = 'Slipway'
  const hubId = await createHub(confirmName)
  const deletion = { hubId, confirmName, seen: {} }
  // While the hub exists, a wrong name must fail. Otherwise the success at the end could come from
  // a method that swallows every failure.
  await expect(callMethod('projectHubs.delete', { ...deletion, confirmName: 'Other' })).rejects.toThrow()
  // Goes straight to the desktop, so the adapter doesn't take part in this deletion.
  await desktop.request('projectAgent.delete', {
    projectId: hubId,
    confirmName,
    requestId: 'at the computer',
  })
  await callMethod('projectHubs.delete', deletion)
})

test('changing one setting keeps the others, and a failed rename can be repeated', async () => {
  const hubId = await createHub('Quay')
  // Covers both places where a setting is stored: the color is a field of the configuration
  // itself, the other value lies inside `limits`.
  await callMethod('projectHubs.configure', {
    hubId,
    coordinatorColor: 'blue',
    continueOnUsageLimitReset: true,
  })
  // A rename changes the project's title with this command before it sends the configuration.
  // Refusing it stops the method at the first step, with both names still old, so the repetition
  // has to do both steps.
  desktop.refuse('orchestration.dispatchCommand')
  await expect(callMethod('projectHubs.configure', { hubId, name: 'Pier' })).rejects.toThrow()
  desktop.clearFaults()
  await callMethod('projectHubs.configure', { hubId, name: 'Pier' })
  // The overview takes its name from the project's title in the live lists, which may be updated
  // only after the method has returned.
  const { config, ...overview } = await vi.waitFor(async () => {
    const now = await callMethod('projectHubs.overview', { hubId })
    expect(now.name).toBe('Pier')
    return now
  }, WAIT_OPTIONS)
  expect(overview.coordinatorColor).toBe('blue')
  // The test never sets `maxConcurrentWorkers`. The 3 is the computer's own value, and it survives
  // only because `limits` is merged with the change and sent back whole, not replaced by the one
  // changed field.
  expect(config).toMatchObject({
    goal: 'Light',
    limits: { continueOnUsageLimitReset: true, maxConcurrentWorkers: 3 },
  })
})

test('a new hub gets its icon even if the link breaks, and the response says if the computer refused the icon', async () => {
  const hubFields = { instructions: '', icon: 'anchor' }
  const iconOf = async (hubId: string) =>
    (await callMethod('projectHubs.overview', { hubId })).coordinatorIcon
  // Each fault is used up by one request. The first adds no delay and lets its request through, so
  // that the lost one comes after it.
  desktop.injectFault('projectAgent.configure', { kind: 'late', ms: 0 }, 1)
  desktop.injectFault('projectAgent.configure', { kind: 'unheard' }, 1)
  const completeHub = await callMethod('projectHubs.create', { ...hubFields, name: 'Groyne' })
  expect([completeHub.isAsWished, await iconOf(completeHub.hubId)]).toEqual([true, 'anchor'])
  // Saving the icon starts by reading the configuration. With that refused, nothing is sent, but
  // the hub already exists, so the method returns its id instead of failing.
  desktop.refuse('projectAgent.getOverview')
  const incompleteHub = await callMethod('projectHubs.create', { ...hubFields, name: 'Slip' })
  // Must come before `iconOf`, whose overview reads the same configuration. If it were still
  // refused, the icon would be taken from the summary instead.
  desktop.clearFaults()
  expect([incompleteHub.isAsWished, await iconOf(incompleteHub.hubId)]).toEqual([false, null])
})

test('a hub has a single name even if the link breaks while it is renamed', async () => {
  const hubId = await createHub('Jetty')
  desktop.injectFault('projectAgent.configure', { kind: 'unheard' }, 1)
  await callMethod('projectHubs.configure', { hubId, name: 'Landing' })
  // A change of only the name is reported as saved even if the second step gets no answer, because
  // the title is already new. The success above therefore proves nothing about `coordinatorName`,
  // and both names are read here.
  const { config, name } = await callMethod('projectHubs.overview', { hubId })
  expect([name, config?.coordinatorName]).toEqual(['Landing', 'Landing'])
})

test('a hub can be renamed before the lists have arrived, for example after a cold start', async () => {
  const hubId = await createHub('Berth')
  // A second adapter for the same desktop starts without lists. If the rename didn't wait for
  // them, the title would be unknown and only `coordinatorName` would change.
  const restarted = await pairedAdapter(desktop)
  await restarted.request('projectHubs.configure', { hubId, name: 'Wharf' })
  restarted.dispose()
  // The names are read through the first adapter, which learns of the new title only when its own
  // lists are updated.
  await vi.waitFor(async () => expect(await listHubNames()).toContain('Wharf'), WAIT_OPTIONS)
})

test('"Home" can’t be linked as a repository, even if it still has the kind "project"', async () => {
  const hubId = await createHub('Pier')
  await adapter.workspacePaths()
  const linkableIds = async () =>
    (await callMethod('projectHubs.overview', { hubId })).availableProjects.map(({ id }) => id)
  await desktop.request('orchestration.dispatchCommand', {
    type: 'project.meta.update',
    projectId: 'project-home',
    kind: 'project',
    commandId: 'unmark-home',
  })
  // Without this wait, the next check could pass merely because the adapter still has the old
  // kind.
  await vi.waitFor(
    () => expect(adapter.live.projects.get('project-home')?.kind).toBe('project'),
    WAIT_OPTIONS,
  )
  expect(await linkableIds()).not.toContain('project-home')
  // If it was linked before, the user can still unlink it.
  await callMethod('projectHubs.linkProject', { hubId, linkedProjectId: 'project-home' })
  expect(await linkableIds()).toContain('project-home')
})

test('lists workers below the message that started them, and reports a worker that waits for the user', async () => {
  const hubId = await createHub('Dock')
  const [project] = (await callMethod('workspace.list', {})).projects
  await callMethod('projectHubs.linkProject', { hubId, linkedProjectId: project!.id })
  const { coordinatorThreadId: chatId } = await callMethod('projectHubs.overview', { hubId })
  await callMethod('conversation.send', { conversationId: chatId, text: 'Please delegate this.' })
  // Until the workers exist, `only` is undefined and the comparison fails, which makes `waitFor`
  // try again. In the end, one message has two workers.
  const lines = await vi.waitFor(async () => {
    const { byMessage } = await callMethod('projectHubs.workLines', { hubId, chatId })
    const [only] = Object.values(byMessage)
    expect(only?.map(({ state }) => state)).toEqual(['completed', 'waiting'])
    return only!
  }, WAIT_OPTIONS)
  const { waitingChat, sessions } = await vi.waitFor(async () => {
    const { hubChats = [], sessions } = await callMethod('workspace.list', {})
    const waitingChat = hubChats.find(each => each.hubId === hubId && each.waiting)
    expect(waitingChat).toMatchObject({ name: 'Dock', own: false, busy: true, waiting: 'approval' })
    // The coordinator's own chat is listed even when it is idle, whereas a worker's chat is listed
    // only while it is busy or waiting.
    expect(hubChats.find(({ id }) => id === chatId)).toMatchObject({ busy: false, finished: true })
    return { waitingChat, sessions }
  }, WAIT_OPTIONS)
  expect(sessions.find(({ id }) => id === waitingChat?.id)).toMatchObject({ waiting: 'approval', hubId })
  // Chats outside hubs must have no `hubId`, or the check above would also pass if every chat got
  // one.
  expect(sessions.some(chat => chat.hubId === undefined)).toBe(true)
  // A request is repeated if the link breaks. If the link keeps breaking, the method fails, because an empty list would
  // be wrong.
  desktop.injectFault('projectAgent.getOverview', { kind: 'unheard' }, 4)
  // Unlike the overview, which turns this failure into `fault`, `workLines` passes it on.
  await expect(callMethod('projectHubs.workLines', { hubId, chatId })).rejects.toThrow('dropped')
  // The last messages of the workers come from their chats, which may load slowly. The overview must not wait for them.
  desktop.injectFault('orchestration.getThreadDetailSnapshot', { kind: 'late', ms: 600_000 }, 100)
  const overview = callMethod('projectHubs.overview', { hubId })
  // The limit of 8 seconds is far below the delay of 600, so waiting for even one worker's chat
  // ends in the error "late".
  const { threads, linkedProjects } = await withTimeout(systemClock, 8000, overview, () => new Error('late'))
  desktop.clearFaults()
  // Sets ignore order and repetition: two workers in the same project give one id.
  expect(new Set(threads.map(({ projectId }) => projectId))).toEqual(new Set([project!.id]))
  expect(new Set(threads.map(({ title }) => title))).toEqual(new Set(lines.map(({ title }) => title)))
  expect(linkedProjects).toMatchObject([{ id: project!.id, title: project!.name }])
})

test('a document that was never written is empty, and writing an outdated revision fails', async () => {
  const hubId = await createHub('Mole')
  const notes = { hubId, logicalPath: 'plans.md' }
  // Reading fails at the computer, and only the check that no such document exists turns the
  // failure into an empty one. Its revision 0 is what the first write must name.
  expect(await callMethod('projectHubs.readDocument', notes)).toEqual({ content: '', revision: 0 })
  const { revision } = await callMethod('projectHubs.writeDocument', {
    ...notes,
    content: 'Rope',
    revision: 0,
  })
  expect(await callMethod('projectHubs.readDocument', notes)).toEqual({ content: 'Rope', revision })
  await expect(
    callMethod('projectHubs.writeDocument', { ...notes, content: 'Old', revision: 0 }),
  ).rejects.toThrow()
})

// Each row holds the change, what the computer reports afterwards, and whether that counts as
// saved. A missing `continueOnUsageLimitReset` counts as false, so asking for false succeeds in
// the third row, while a missing icon can't stand for "boat" in the second. In the last row the
// new title isn't enough, because the icon is still missing.
test.each([
  [{ coordinatorIcon: 'boat' }, { coordinatorIcon: 'boat' }, true],
  [{ coordinatorIcon: 'boat' }, {}, false],
  [{ continueOnUsageLimitReset: false }, {}, true],
  [{ continueOnUsageLimitReset: false }, { limits: { continueOnUsageLimitReset: true } }, false],
  // The project's title has changed before the response is lost.
  [{ name: 'Pier' }, { coordinatorName: 'Quay' }, true],
  [{ name: 'Pier', coordinatorIcon: 'boat' }, { coordinatorName: 'Quay' }, false],
])(
  'if the response to %j is lost, and the computer then reports %j without default values, success is %j',
  async (change, currentFields, isSaved) => {
    const computer = new ScriptedComputer([projectHubsModule])
    computer.setLists([sampleProject({ id: 'hub', kind: 'group' })])
    const coordinatorModelSelection = { provider: 'codex', model: 'gpt' }
    // The revision stays 1 whether or not the change was saved, so only the fields can tell.
    const config = { projectId: 'hub', revision: 1, coordinatorModelSelection, ...currentFields }
    computer.link.respond('projectAgent.getOverview', () => ({ config }))
    computer.link.respond('projectAgent.configure', () => Promise.reject(connectionLostError()))
    const outcome = computer.adapter.request('projectHubs.configure', { hubId: 'hub', ...change })
    // Handles the rejection before the clock moves, as it would otherwise count as unhandled while
    // the test is still advancing time.
    const wasReportedAsSaved = outcome.then(
      () => true,
      () => false,
    )
    await computer.clock.advance(60_000)
    expect(await wasReportedAsSaved).toBe(isSaved)
  },
)

test('a hub needs the user if only its coordinator asks, even if the computer lists only waiting workers', async () => {
  const computer = new ScriptedComputer([projectHubsModule])
  // Has no `needsYouThreadIds`, so the need can come only from the coordinator's thread "c" in the
  // lists.
  const summary = { agentKind: 'hub', projectId: 'h', configured: true, coordinatorThreadId: 'c' }
  computer.link.respond('projectAgent.listSummaries', () => ({ summaries: [summary] }))
  for (const request of ['getOverview', 'library.list', 'listDocuments'])
    computer.link.respond(`projectAgent.${request}`, () => ({}))
  // The second round, without a pending question, shows that `needsYou` isn't simply true for each
  // configured hub.
  for (const hasPendingUserInput of [true, false]) {
    computer.setLists([sampleProject({ id: 'h' })], [sampleThread({ id: 'c', hasPendingUserInput })])
    const overview = await computer.adapter.request('projectHubs.overview', { hubId: 'h' })
    expect(overview).toMatchObject({ needsYou: hasPendingUserInput })
  }
})
