// @vitest-environment happy-dom
// Tests the notifications about chats, and which page a tap on them opens. The test replaces the phone's notification
// service.
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ConnectionContext, type ConnectionValue } from '@/features/connection/useConnection'
import { setProjectNotificationMode } from '@/features/projects/preferencesByProject'
import type { Catalog } from '@/tarn/adapter/workspaceCatalog'
import { NOTHING_HIDDEN } from '@/tarn/pairing/hiddenWorkspaceItems'
import { NOTIFICATION_CATEGORIES, setNotificationCategoryEnabled } from './preferences'
import { SessionNotifications } from './SessionNotifications'

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

/**
 * State shared by the mocks and the tests. The mocks read its fields when they are called, so a
 * test can change the app state or the tapped notification at any time.
 */
const phone = vi.hoisted(() => ({
  appState: 'active',
  told: [] as { content: Record<string, unknown> }[],
  permissionAsked: 0,
  tapped: null as object | null,
  walked: [] as unknown[],
}))

vi.mock('@/platform/appState', () => ({
  currentAppState: () => phone.appState,
  // Changing phone.appState sends no event. The new state counts from the next time the code asks
  // for it.
  onAppStateChange: () => () => {},
}))
// Both router methods write to one list, which keeps the order of the steps back to the home page
// and on to the target page.
vi.mock('expo-router', () => ({
  router: { dismissTo: (to: unknown) => phone.walked.push(to), push: (to: unknown) => phone.walked.push(to) },
}))
vi.mock('@/platform/notificationsApi', () => ({
  notifications: {
    available: true,
    defaultActionIdentifier: 'tap',
    setNotificationHandler() {},
    setDefaultChannelAsync: async () => {},
    // The permission is still open and may be requested, so the component asks for it unless
    // something else prevents that.
    getPermissionsAsync: async () => ({ status: 'undetermined', granted: false, canAskAgain: true }),
    requestPermissionsAsync: async () => void phone.permissionAsked++,
    scheduleNotificationAsync: async (request: (typeof phone.told)[number]) => void phone.told.push(request),
    useLastNotificationResponse: () => phone.tapped,
    clearLastNotificationResponseAsync: async () => {},
  },
}))

const root = createRoot(document.createElement('div'))
let connection: ConnectionValue
/**
 * Merges the change into the current connection and renders again. Fields that are not mentioned
 * keep their value from the previous call, including a selection that hides a project.
 */
const show = (change: object = {}) =>
  act(async () => {
    connection = { ...connection, ...change }
    const source = { value: () => connection, subscribe: () => () => {} }
    root.render(
      <ConnectionContext value={source}>
        <SessionNotifications />
      </ConnectionContext>,
    )
  })
const chats = (...sessions: object[]) => {
  const projects = [{ id: 'lamp', name: 'Lighthouse' }]
  return { catalog: { projects, sessions, tarnbots: [] } as unknown as Catalog }
}
const chat = (state: object) => ({ id: 'c1', projectId: 'lamp', title: 'Fix the lamp', ...state })

beforeEach(() => {
  // The fields are overwritten in place because the mocks refer to this very object.
  Object.assign(phone, { appState: 'active', told: [], permissionAsked: 0, tapped: null, walked: [] })
  connection = { pairing: {}, catalogIsCurrent: true, ...chats() } as unknown as ConnectionValue
})
afterEach(async () => {
  // Unmounting discards the detector together with the states it remembers, so the next test
  // starts without known chats, although the root is shared.
  await act(async () => root.render(null))
  // The category settings are kept outside the component and would otherwise stay off for later
  // tests.
  for (const { id } of NOTIFICATION_CATEGORIES) setNotificationCategoryEnabled(id, true)
})

test('notifies once about each change in the background, and never about changes seen in the app', async () => {
  await show(chats(chat({ busy: true })))
  // Further renders do not ask again, because the pairing object and the existence of an enabled
  // category stay the same.
  expect(phone.permissionAsked).toBe(1)
  // This end is seen in the app. The detector still takes note of it, so it is not reported later,
  // when the app is in the background.
  await show(chats(chat({ busy: false })))
  phone.appState = 'background'
  await show(chats(chat({ busy: true })))
  expect(phone.told).toEqual([])

  // Each call is one step: waiting gives the approval text, resuming gives nothing, and ending
  // with the finished flag gives "Finished". The last step ends without that flag and gives
  // "Stopped".
  await show(chats(chat({ busy: true, waiting: 'approval' })))
  await show(chats(chat({ busy: true })))
  await show(chats(chat({ busy: false, finished: true })))
  await show(chats(chat({ busy: true })))
  // The agent has failed, has reached its usage limit, or was stopped.
  await show(chats(chat({ busy: false })))
  expect(phone.told.map(({ content }) => content)).toEqual([
    {
      title: 'Fix the lamp',
      subtitle: 'Lighthouse',
      body: 'Needs your approval',
      data: { projectId: 'lamp', sessionId: 'c1' },
    },
    expect.objectContaining({ body: 'Finished' }),
    expect.objectContaining({ body: 'Stopped' }),
  ])
})

test('notifies when a hub has a question or finishes, and only once about a worker that is also listed as a chat', async () => {
  const hub = { id: 'own', hubId: 'h1', name: 'Season', own: true, busy: true }
  // The listed worker has the same id, c1, as the chat in the sessions, so it stands for one chat
  // that arrives through two lists. The worker w1 is only known through the hub.
  const [hubWithQuestion, worker, listed] = [
    { ...hub, waiting: 'question' },
    { ...hub, id: 'w1', own: false, waiting: 'approval' },
    { ...hub, id: 'c1', own: false, waiting: 'approval' },
  ]
  const updateLists = (state: object, ...hubChats: object[]) => {
    const { catalog } = chats(chat(state))
    return show({ catalog: { ...catalog, hubChats } })
  }
  await updateLists({ busy: true }, hub)
  phone.appState = 'background'
  // Three chats begin to wait at once, and c1 is reported a single time, with the project page as
  // its target. The hub opens by its id alone, while w1 also needs its threadId.
  await updateLists({ busy: true, waiting: 'approval' }, hubWithQuestion, worker, listed)
  await updateLists({ busy: true }, hub)
  await updateLists({ busy: true }, { ...hub, busy: false, finished: true })
  // The hub has started workers, which continue after its own turn.
  await updateLists({ busy: true }, hub)
  const finishedHub = { ...hub, busy: false, finished: true }
  // The worker is still busy when the hub's turn ends, so the text is "Replied" instead of
  // "Finished".
  await updateLists({ busy: true }, finishedHub, { ...worker, waiting: undefined })
  // The worker leaves the list, but the hub itself has not changed, so there is no second message.
  await updateLists({ busy: true }, finishedHub)
  await updateLists({ busy: true }, hub)
  await updateLists({ busy: true }, { ...hub, busy: false })
  // The hub is deleted on the computer.
  await updateLists({ busy: true }, hub)
  // A busy hub that disappears from the list is not reported as stopped.
  await updateLists({ busy: true })
  expect(phone.told.map(({ content: { title, body, data } }) => [title, body, data])).toEqual([
    ['Fix the lamp', 'Needs your approval', { projectId: 'lamp', sessionId: 'c1' }],
    ['Season', 'Has a question for you', { hubId: 'h1' }],
    ['Season', 'Needs your approval', { hubId: 'h1', threadId: 'w1' }],
    ['Season', 'Finished', { hubId: 'h1' }],
    ['Season', 'Replied', { hubId: 'h1' }],
    ['Season', 'Stopped', { hubId: 'h1' }],
  ])
})

test("with all categories disabled, doesn't notify and doesn't ask for permission", async () => {
  // Must happen before the first render, since the permission request depends on at least one
  // enabled category.
  for (const { id } of NOTIFICATION_CATEGORIES) setNotificationCategoryEnabled(id, false)
  phone.appState = 'background'
  await show(chats(chat({ busy: true })))
  await show(chats(chat({ busy: false })))
  expect([phone.permissionAsked, phone.told]).toEqual([0, []])
})

test("doesn't notify about chats of a hidden project, not even when the project is shown again", async () => {
  phone.appState = 'background'
  await show({ ...chats(chat({ busy: true })), selection: { ...NOTHING_HIDDEN, hiddenProjectIds: ['lamp'] } })
  // The selection from the previous call still applies, so the chat starts waiting while its
  // project is hidden.
  await show(chats(chat({ busy: true, waiting: 'approval' })))
  // The chat appears already waiting. The detector has no earlier state to compare it with, so
  // this only becomes the starting point for later changes.
  await show({ selection: null })
  expect(phone.told).toEqual([])
  await show(chats(chat({ busy: false })))
  expect(phone.told).toHaveLength(1)
})

test.each([
  ['needs-you', ['Needs your approval']],
  ['muted', []],
] as const)('a project set to "%s" sends the notifications %j', async (mode, bodies) => {
  setProjectNotificationMode('lamp', mode)
  phone.appState = 'background'
  await show(chats(chat({ busy: true })))
  await show(chats(chat({ busy: true, waiting: 'approval' })))
  await show(chats(chat({ busy: true })))
  await show(chats(chat({ busy: false })))
  // Restored before the assertion, so a failure does not leave the mode set for the following
  // tests.
  setProjectNotificationMode('lamp', 'all')
  expect(phone.told.map(({ content }) => content.body)).toEqual(bodies)
})

test('for the workers of a hub, the setting of the hub applies instead of that of their project', async () => {
  const worker = { id: 'worker', hubId: 'season', title: 'Paint the lamp' }
  const notificationsWith = async (mutedId: string) => {
    setProjectNotificationMode(mutedId, 'muted')
    phone.told = []
    phone.appState = 'background'
    // Both chats are first shown without waiting. In the second run this also clears the waiting
    // state left by the first one, without which no change would be detected.
    await show(chats(chat({}), chat(worker)))
    await show(chats(chat({ waiting: 'approval' }), chat({ ...worker, waiting: 'approval' })))
    setProjectNotificationMode(mutedId, 'all')
    return phone.told.map(({ content }) => content.title)
  }
  // The worker belongs to both season and lamp. Muting season silences only the worker, and muting
  // lamp silences only the ordinary chat.
  expect(await notificationsWith('season')).toEqual(['Fix the lamp'])
  expect(await notificationsWith('lamp')).toEqual(['Paint the lamp'])
})

// Data without a known id opens nothing, and neither does an action other than the default one,
// even if its data names a chat.
test.each([
  ['tap', { projectId: 'lamp', sessionId: 'c1' }, { projectId: 'lamp', sessionId: 'c1' }],
  ['tap', { hubId: 'h1', threadId: 'w1' }, { hubId: 'h1', threadId: 'w1' }],
  ['tap', { tarnbotId: 'b1' }, { tarnbotId: 'b1' }],
  ['tap', { roomId: 'r1' }, { roomId: 'r1' }],
  ['tap', { update: '2.0' }, null],
  ['snooze', { projectId: 'lamp', sessionId: 'c1' }, null],
])(
  'opens the right page, if any, after a %s on a notification with %j',
  async (actionIdentifier, data, params) => {
    // Set before rendering, because the mocked hook returns this value during the render.
    phone.tapped = { actionIdentifier, notification: { request: { content: { data } } } }
    await show()
    expect(phone.walked).toEqual(params ? ['/', expect.objectContaining({ params })] : [])
  },
)
