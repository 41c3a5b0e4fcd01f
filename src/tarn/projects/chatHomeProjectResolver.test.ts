/*
 * Tests how the "Home" project is found, created or taken over from another device. The
 * dependencies read `projects` and `homeDir` at each call, so a test can change them while a
 * search is running, as if the computer had reported something new. Polling uses the manual clock
 * and proceeds only when a test advances it.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest'
import type { DesktopProject } from '../live/projectAndThreadRecords'
import { ManualClock } from '../testing/manualClock'
import { sampleProject } from '../testing/sampleThreads'
import {
  type ChatHomeProjectToCreate,
  type ChatHomeResolverDependencies,
  chatHomeResolver,
  createPollUntilFound,
} from './chatHomeProjectResolver'

let clock: ManualClock
let projects: DesktopProject[]
let homeDir: string | null
const create = vi.fn(async (_home: ChatHomeProjectToCreate): Promise<unknown> => ({}))
const markChat = vi.fn(async () => {})

const home = (fields: Partial<DesktopProject> = {}) =>
  sampleProject({ id: 'home', title: 'Home', workspaceRoot: '/home/me', kind: 'chat', ...fields })

function resolver(): () => Promise<string> {
  const bindings: ChatHomeResolverDependencies = {
    ready: async () => {},
    projects: () => projects,
    threads: () => [],
    paths: async () => ({ homeDir, chatWorkspaceRoot: null }),
    newId: () => 'new',
    create,
    markChat,
    appears: createPollUntilFound(clock),
  }
  return chatHomeResolver(bindings)
}

beforeEach(() => {
  clock = new ManualClock()
  projects = []
  // The spaces check that the path is trimmed before it is compared or sent.
  homeDir = ' /home/me '
  // A reset, unlike a clear, also removes the rejection that the tests of refusals set up.
  create.mockReset()
  markChat.mockClear()
})

test('uses an existing home', async () => {
  projects = [home()]
  expect(await resolver()()).toBe('home')
  expect(create).not.toHaveBeenCalled()
})

test('creates one home for simultaneous calls, and waits until it appears', async () => {
  const resolve = resolver()
  const first = resolve()
  // Both calls must return the same promise, not just the same id.
  expect(resolve()).toBe(first)
  await clock.advance(200)
  // The probes at 0 and 150 ms find nothing. The project is added at 200 ms, so the probe at 300
  // ms finds it.
  projects = [home({ id: 'new' })]
  await clock.advance(100)
  expect(await first).toBe('new')
  expect(create.mock.calls).toEqual([
    [{ projectId: 'new', kind: 'chat', title: 'Home', workspaceRoot: '/home/me' }],
  ])
  expect(await resolve()).toBe('new')
  expect(create).toHaveBeenCalledTimes(1)
})

test('creates nothing without a home folder, and tries again at the next call', async () => {
  homeDir = null
  const resolve = resolver()
  await expect(resolve()).rejects.toThrow('Tarn on your computer is still getting ready.')
  // The failed search is no longer shared once it has settled, so the next call reads the new
  // values.
  projects = [home()]
  homeDir = '/home/me'
  expect(await resolve()).toBe('home')
})

describe('when the home folder already has a project', () => {
  // The wording must match what `duplicateProjectId` parses, because the id 'theirs' is taken from
  // this message.
  const refusal = new Error(
    "Orchestration command invariant failed (project.create): Project 'theirs' already uses workspace root '/home/me'.",
  )

  beforeEach(() => {
    create.mockRejectedValue(refusal)
  })

  test('waits for the home of that device, and marks it if it was created as a project', async () => {
    const resolved = resolver()()
    await clock.advance(1000)
    // The title and folder make it a candidate for "Home", but its kind isn't 'chat' yet, so it
    // has to be marked. The next probe is at 1050 ms.
    projects = [home({ id: 'theirs', kind: 'project' })]
    await clock.advance(150)
    expect(await resolved).toBe('theirs')
    expect(markChat).toHaveBeenCalledWith('theirs')
  })

  test('uses an ordinary project in the home folder, and leaves it unchanged', async () => {
    // `findChatHome` doesn't accept this project, so its id comes from the refusal. The first
    // probe finds it, and the clock needn't advance.
    projects = [sampleProject({ id: 'theirs', workspaceRoot: '/home/me' })]
    expect(await resolver()()).toBe('theirs')
    expect(markChat).not.toHaveBeenCalled()
  })

  test('passes on the refusal if the folder belongs to a Tarnbot or hub', async () => {
    projects = [sampleProject({ id: 'theirs', workspaceRoot: '/home/me', kind: 'group' })]
    const resolved = expect(resolver()()).rejects.toBe(refusal)
    // Covers all 20 waits of 150 ms. After a last probe, the original error is thrown, and no
    // timer may be left.
    await clock.advance(3000)
    await resolved
    expect(clock.pendingTimers).toBe(0)
  })
})
