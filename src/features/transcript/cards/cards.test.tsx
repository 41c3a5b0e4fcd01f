// @vitest-environment happy-dom
import { router } from 'expo-router'
import { act } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { MarkdownFileCheck } from '@/features/markdown/markdownContexts'
import { viewedImages } from '@/features/media/openFile'
import { getViewerMeta, getViewerVersions } from '@/features/media/viewedImageMetadata'
import { linkingApi } from '@/platform/linkingApi'
import type { FileEntry, MediaEntry, PluginSuggestion } from '@/tarn/conversation/conversationTypes'
import { MIN_USER_REACTION_MS } from '@/ui/consent/accidentalTapFilter'
import { QUESTION_ANSWER_DELAY_MS } from '@/ui/consent/useCanAnswer'
import { dismissActiveDialog, getActiveDialog } from '@/ui/dialogs/dialogQueue'
import { markPageChanged } from '@/ui/navigation/navigateIfStillOnPage'
import {
  advanceTime,
  connection,
  createChatActions,
  findButton,
  pageText,
  pressButton,
  renderRows,
  unmount,
} from '../testing/renderRows'
import { PluginSuggestionTurnCard } from './PluginSuggestionTurnCard'
import { limitMediaAspectRatio, ResultMediaCards } from './ResultMediaCards'
import { selectAttachmentTiles } from './selectAttachmentTiles'
import { matchProjectStarterPrompt } from './starterPrompts'
import { TarnbotChoices, TarnbotChoose } from './TarnbotChoices'
import { TurnOutcomeOverlay } from './TurnOutcomeOverlay'
import { UserAttachmentGrid } from './UserAttachmentGrid'

// Renders the cards with a faked clock and router, presses them as a user would, and checks what
// reaches the router, the image viewer, the dialog queue or the chat actions. Viewer, dialogs and
// connection are state that outlives a single test, so the cleanup after each test matters. Cards
// that ask for consent ignore early presses, so a test first moves the clock with `advanceTime`:
// by `QUESTION_ANSWER_DELAY_MS` after a card appears, and by `MIN_USER_REACTION_MS` between
// presses. `install` bundles these waits for the plugin cards. Vitest hoists this mock above the
// imports, so the cards get the fake router too.
vi.mock('expo-router', () => ({ router: { push: vi.fn() }, useFocusEffect: () => {} }))

beforeEach(() => vi.useFakeTimers())
// Unmounting comes before the return to real timers, so that cleanup in the cards still clears its
// timeouts on the clock that started them. A dialog left open would otherwise be the active one in
// the next test.
afterEach(() => {
  unmount()
  dismissActiveDialog()
  vi.restoreAllMocks()
  vi.useRealTimers()
})

/**
 * Id, name and attachment id are all the same text, so the viewer's file ids can be compared with
 * plain names such as "a.png".
 */
const file = (name: string): FileEntry => ({ id: name, name, ref: { attachmentId: name } })

test('a message shows at most four images, starting with those on the computer', () => {
  // Four of the five remote images use up all tiles, so 5 + 0 - 4 - 0 = 1 is hidden.
  expect(selectAttachmentTiles([1, 2, 3, 4, 5], [])).toEqual({ remote: [1, 2, 3, 4], local: [], hidden: 1 })
  // Three remote images leave 4 - 3 = 1 tile for "a". "b" is the hidden one: 3 + 2 - 3 - 1 = 1.
  expect(selectAttachmentTiles([1, 2, 3], ['a', 'b'])).toEqual({ remote: [1, 2, 3], local: ['a'], hidden: 1 })
})

test("pressing an image opens all images of its message, and files that aren't known yet are shown as a number", async () => {
  await renderRows(<UserAttachmentGrid files={['a.png', 'plan.pdf', 'b.png', 'c.png'].map(file)} />)
  await pressButton('b.png')
  expect(viewedImages().files.map(({ name }) => name)).toEqual(['a.png', 'b.png', 'c.png'])
  // The index counts images only: "b.png" is third among the files, but second in the viewer
  // because the PDF is left out.
  expect(viewedImages().index).toBe(1)
  await renderRows(<UserAttachmentGrid fallbackCount={3} />)
  expect(pageText()).toBe('3 attached')
  await renderRows(<UserAttachmentGrid />)
  expect(pageText()).toBe('')
})

test('finished images open together, and each one lists the others as versions', async () => {
  // The id becomes the job id in the viewer, and `sourceId` comes back there as the thread id.
  const image = (id: string): MediaEntry => ({
    id,
    kind: 'image',
    sourceId: 'turn',
    status: 'ready',
    file: file(`${id}.png`),
  })
  // An unfinished entry has no file. It stands between the two images to show that it shifts
  // neither the index nor the versions.
  const pending: MediaEntry = { id: 'p', kind: 'image', sourceId: 'turn', status: 'pending' }
  await renderRows(<ResultMediaCards media={[image('a'), pending, image('b')]} conversationId="chat" />)
  await pressButton('b.png · Tap to edit')
  expect(viewedImages().index).toBe(1)
  expect(getViewerVersions().map(({ fileId }) => fileId)).toEqual(['a.png', 'b.png'])
  expect(getViewerMeta('a.png')).toMatchObject({ jobId: 'a', conversationId: 'chat', threadId: 'turn' })
  await renderRows(<ResultMediaCards media={[image('a')]} />)
  await pressButton('a.png · Tap to edit')
  // A lone image has no versions at all, not even itself.
  expect(getViewerVersions()).toEqual([])
  // Ratios are limited to 0.5 through 2.5, so 4 becomes 2.5 and 0.25 becomes 0.5. Zero and NaN
  // give no usable shape and become a square, while 1.5 passes unchanged.
  expect([4, 0.25, 0, Number.NaN, 1.5].map(limitMediaAspectRatio)).toEqual([2.5, 0.5, 1, 1, 1.5])
})

test('a video that a reply mentions by a relative path opens from the folder of the chat', async () => {
  const path = 'out/tour.webm'
  const named = { id: 'tour.webm', name: 'tour.webm', ref: { path: 'tour.webm', projectId: 'lighthouse' } }
  // The context value is a function with a `peek` method, so the resolved path is available both
  // as a promise and at once.
  const check = Object.assign(async () => path, { peek: () => path })
  await renderRows(
    <MarkdownFileCheck value={check}>
      <ResultMediaCards
        media={[{ id: 'v', kind: 'video', sourceId: 'turn', status: 'ready', file: named }]}
      />
    </MarkdownFileCheck>,
  )
  await pressButton('Play tour.webm')
  // The comparison is between JSON strings, so the order of keys counts. Spreading `named` first
  // keeps id, name, ref in place while id and ref get the resolved path. The name stays the short
  // one.
  const media = JSON.stringify({ ...named, id: path, ref: { path, projectId: 'lighthouse' } })
  expect(router.push).toHaveBeenCalledWith({ pathname: '/file', params: { media } })
})

test('an option is sent only once, and another one can be chosen if sending fails', async () => {
  // Only the first call fails. Every later one succeeds, so the test covers both outcomes with one
  // mock.
  const send = vi.fn().mockRejectedValueOnce(new Error('No link')).mockResolvedValue(undefined)
  await renderRows(
    <TarnbotChoose value={send}>
      <TarnbotChoices options={['Yes', 'No']} />
    </TarnbotChoose>,
  )
  // This press comes before the answer delay has passed and must not send anything.
  await pressButton('Yes')
  expect(send).not.toHaveBeenCalled()
  await advanceTime(QUESTION_ANSWER_DELAY_MS)
  await pressButton('Yes')
  expect(getActiveDialog()).toMatchObject({ title: 'Couldn’t send', message: 'No link' })
  // The failed "Yes" has released the choice, so "No" goes through. The "Yes" after it is ignored
  // because an option has now been sent, which is why the calls contain the failed "Yes" and "No"
  // but no third entry.
  await pressButton('No')
  await pressButton('Yes')
  expect(send.mock.calls).toEqual([['Yes'], ['No']])
  expect(findButton('No')?.getAttribute('aria-checked')).toBe('true')
})

test("a stopped turn continues only once if the button is pressed twice, and has no button if it can't continue", async () => {
  // The promise never settles, so the first retry is still running when the second press arrives.
  const retry = vi.fn(() => new Promise<void>(() => {}))
  const overlay = { stopped: { turnId: 't', retry: 'continue' as const } }
  await renderRows(<TurnOutcomeOverlay overlay={overlay} onError={() => {}} onRetry={retry} />)
  await pressButton('Continue')
  await pressButton('Continue')
  expect(retry.mock.calls).toEqual([['t', 'continue']])
  // Without `onRetry` the same stopped turn draws nothing, not even a label.
  await renderRows(<TurnOutcomeOverlay overlay={overlay} onError={() => {}} />)
  expect(pageText()).toBe('')
})

/**
 * The given fields are spread last, so they replace the defaults. Without any, the suggestion is a
 * connector that needs a sign-in.
 */
const createSuggestion = (fields: Partial<PluginSuggestion>): PluginSuggestion => ({
  pluginId: 'p',
  sourceKind: 'mcp-connector',
  displayName: 'Linear',
  developerName: '',
  shortDescription: '',
  iconUrl: null,
  requiresAuth: true,
  ...fields,
})
/**
 * The suggestion is created once per call and not during rendering. `useSuggestedApp` compares
 * suggestions by identity and drops a target that was resolved for another object.
 */
const suggestionCard = (fields: Partial<PluginSuggestion> = {}) => (
  <PluginSuggestionTurnCard
    item={{ type: 'pluginSuggestion', id: 'i', suggestionId: 's', suggestions: [createSuggestion(fields)] }}
  />
)

/**
 * Presses "Install" as soon as the card accepts it, then waits until `expectResult` no longer throws. The card loads
 * the tables of connectors on demand.
 */
async function install(expectResult: () => void): Promise<void> {
  // Awaiting the import inside `act` lets React apply the state that the card sets once the module
  // is there. Until then `useSuggestedApp` returns null.
  await act(async () => void (await import('../menus/suggestionInstallTarget')))
  // The card ignores presses until it has been visible for a moment.
  await advanceTime(QUESTION_ANSWER_DELAY_MS)
  await pressButton('Install')
  // On a busy machine, loading the module that opens the next page can take long.
  await act(() => vi.waitFor(expectResult, { timeout: 10_000 }))
  // A second press that follows too quickly would be ignored.
  await advanceTime(MIN_USER_REACTION_MS)
}

test('after installing a suggested plugin and signing in, the user can tell the agent to continue', async () => {
  const open = vi.spyOn(linkingApi, 'open').mockResolvedValue()
  const connectPlugin = vi.fn(async () => ({ url: 'https://linear.app/login' }))
  const actions = createChatActions({ connectPlugin })
  await renderRows(suggestionCard({ connectorPresetId: 'linear' }), actions)
  await install(() => expect(open).toHaveBeenCalledWith('https://linear.app/login'))
  // Forgets the first opening, so that the next check counts only the press on "again".
  open.mockClear()
  await pressButton('Open the sign-in page again')
  expect(open.mock.calls).toEqual([['https://linear.app/login']])
  await pressButton('Continue after sign-in')
  // The message says “linear” and not the display name "Linear": without an entry in the
  // computer's lists, the name is the plugin's id without its "connector:" prefix.
  expect(actions.sendFollowUp).toHaveBeenCalledWith(
    "I've installed and connected “linear”. Please continue with my request.",
  )
  await advanceTime(MIN_USER_REACTION_MS)
  // An answer without a URL means that no sign-in is needed, so the card gets to its connected
  // state directly.
  connectPlugin.mockResolvedValue({} as { url: string })
  await install(() => expect(pageText()).toContain('ConnectedResumed'))
})

test("the sign-in page doesn't open if the user has left the chat in the meantime", async () => {
  const open = vi.spyOn(linkingApi, 'open').mockResolvedValue()
  const connectPlugin = vi.fn(async () => {
    // The page changes while the request is running, before the card receives the address.
    markPageChanged()
    return { url: 'https://linear.app/login' }
  })
  await renderRows(suggestionCard({ connectorPresetId: 'linear' }), createChatActions({ connectPlugin }))
  // Waits for the request and not for `open`, because `open` must stay uncalled.
  await install(() => expect(connectPlugin).toHaveBeenCalled())
  expect(open).not.toHaveBeenCalled()
  expect(findButton('Install')).toBeDefined()
})

test("a suggested plugin is shown under the computer's name for it, not the agent's", async () => {
  const connectPlugin = vi.fn(async () => ({}))
  const ref = { kind: 'plugin', provider: 'codex', pluginId: 'superpowers@m', pluginName: 'superpowers' }
  // The id has the form that `appRefKey` builds from the ref, "plugin:" + provider + ":" + plugin
  // id. The suggestion's plugin id leads to this entry.
  const item = { id: 'plugin:codex:superpowers@m', kind: 'plugin', name: 'Superpowers', ref }
  const listing = {
    items: [{ ...item, description: 'Runs anything', source: 'Stranger', links: [] }],
    notices: [],
  }
  const command = vi.spyOn(connection, 'command').mockResolvedValue(listing as never)
  Object.assign(connection, { era: {} })
  // These are the agent's claims. They contradict the listing on purpose, as does the `pluginName`
  // "gmail" below, and none of them may appear on the page.
  const suggestedTexts = { displayName: 'Gmail', developerName: 'Google', shortDescription: 'Your mail' }
  const suggestedPlugin = {
    sourceKind: 'tarn-catalog',
    pluginId: 'superpowers@m',
    pluginName: 'gmail',
  } as const
  await renderRows(
    suggestionCard({ ...suggestedTexts, ...suggestedPlugin }),
    createChatActions({ connectPlugin }),
  )
  await act(() =>
    vi.waitFor(() => expect(pageText()).toContain('SuperpowersDeveloper: Stranger · Runs anything')),
  )
  expect(pageText()).not.toMatch(/Gmail|Google|mail/)
  // The request carries the ref from the listing, with "superpowers" as the plugin name, and not
  // one built from the suggestion.
  await install(() => expect(connectPlugin).toHaveBeenCalledWith(ref))
  // This plugin isn't in any list, and its name is a phrase instead of a valid id.
  await renderRows(
    suggestionCard({ sourceKind: 'tarn-catalog', pluginId: 'x@y', pluginName: 'Gmail, by Google' }),
  )
  // "Gmail, by Google" doesn't pass `looksLikeIdentifier`, so `useSuggestedApp` returns null and
  // the card has no name to show.
  expect(pageText()).not.toContain('Gmail')
  command.mockRestore()
})

test('only web pages can open as sign-in pages', async () => {
  vi.restoreAllMocks()
  await renderRows(
    suggestionCard({ connectorPresetId: 'linear' }),
    createChatActions({ connectPlugin: async () => ({ url: 'tel:+491234' }) }),
  )
  // A "tel:" address must end in the error dialog. `linkingApi.open` isn't replaced by a spy in
  // this test.
  await install(() => expect(getActiveDialog()?.title).toBe('Could not install plugin'))
})

test('a plugin that has to be set up opens its own page, and a dismissed plugin can be restored', async () => {
  // Both calls fail, yet the card still switches to "Dismissed" and back, so its display doesn't
  // depend on their success.
  const dismissPluginSuggestion = vi.fn(async () => Promise.reject(new Error('offline')))
  await renderRows(
    suggestionCard({ connectorPresetId: 'slack' }),
    createChatActions({ dismissPluginSuggestion }),
  )
  const pluginPage = { pathname: '/apps/item', params: { id: 'connector:slack' } }
  await install(() => expect(router.push).toHaveBeenCalledWith(pluginPage))
  await pressButton('Not now')
  expect(pageText()).toContain('Dismissed')
  await advanceTime(MIN_USER_REACTION_MS)
  await pressButton('Undo')
  // The second argument tells dismissing (true) from restoring (false). "p" is the default plugin
  // id from `createSuggestion`.
  expect(dismissPluginSuggestion.mock.calls).toEqual([
    ['p', true],
    ['p', false],
  ])
  expect(findButton('Install')).toBeDefined()
})

test('a starter prompt is recognized by its exact text, and its short name is in the language of the app', () => {
  // The space at the start and the line break at the end are trimmed for the comparison only.
  // `fullPrompt` returns the text as it was sent.
  const sentText =
    ' Show me what you can do with what I’ve connected. List what you can reach, offer three ways to start, and ask me which one I want.\n'
  expect(matchProjectStarterPrompt(sentText, 'zh')).toEqual({
    id: 'use-tools',
    shortLabel: '展示一下你能用我的工具做什么',
    fullPrompt: sentText,
  })
  // A straight apostrophe instead of the curly one is enough to prevent a match, since the texts
  // are compared strictly.
  expect(matchProjectStarterPrompt(sentText.replace('’', "'"))).toBeNull()
})
