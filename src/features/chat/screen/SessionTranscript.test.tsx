// @vitest-environment happy-dom
import { act } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import { type ObservableWorkspace, WorkspaceContext } from '@/features/sessions/useWorkspace'
import { NoMessagesNotice } from '@/features/transcript/list/TranscriptLoading'
import { deleteLocalMessage } from '@/features/transcript/menus/messagesDeletedOnThisPhone'
import { pressButton, renderRows, unmount } from '@/features/transcript/testing/renderRows'
import { type TranscriptActions, TranscriptActionsContext } from '@/features/transcript/transcriptActions'
import type { Turn, UserMessageItem } from '@/tarn/conversation/conversationTypes'
import { createPagedChat, userTurn } from '../testing/createPagedChat'
import { SessionTranscript } from './SessionTranscript'

// Vitest lifts this call above the imports, so the transcript gets these stubs and needs no real
// navigation.
vi.mock('expo-router', () => ({
  router: {},
  useRouter: () => ({}),
  usePathname: () => '/',
  useIsFocused: () => true,
}))
afterEach(unmount)

const CHAT = ['first', 'second', 'third'].map(userTurn)

/**
 * Renders a chat in which the named turns are deleted on this phone. The session id is made from
 * their names, `['third', 'second']` giving "third,second", so deletions kept for one test don't
 * hide messages in a test with another list.
 */
async function openTranscript(hidden: string[], searchOpen = false, chat = CHAT) {
  const value = { sessions: [], allTarnbots: [], routeProjects: [], projects: [] }
  const workspace = { ...createPagedChat(chat), value: () => value }
  const id = hidden.join()
  // Deletes before rendering, so that the first render already leaves these messages out.
  for (const turn of hidden) deleteLocalMessage(id, `${turn}:m`)
  await renderRows(
    <WorkspaceContext value={workspace as unknown as ObservableWorkspace}>
      <TranscriptActionsContext value={{ retry: async () => {} } as unknown as TranscriptActions}>
        <SessionTranscript
          sessionId={id}
          projectId="p"
          busy={false}
          failed={false}
          searchOpen={searchOpen}
          greeting={<NoMessagesNotice />}
        />
      </TranscriptActionsContext>
    </WorkspaceContext>,
  )
}

// Compares the whole text, so the test also fails if the greeting or any other text is still there
// beside the older message.
test('loads older messages if the user has hidden all loaded ones', async () => {
  await openTranscript(['third', 'second'])
  expect(document.body.textContent).toBe('first')
})

test("a failed turn can't be retried if the user has hidden the turn after it", async () => {
  const failed: Turn = {
    ...userTurn('failed'),
    items: [{ type: 'notice', id: 'n', text: 'No luck', error: true }],
  }
  await openTranscript([], false, [failed])
  // Shows that the button does appear while the failed turn is the last one. Without this, its
  // absence below would prove nothing.
  expect(document.body.textContent).toContain('Retry')
  // The failed turn is now the last visible one but not the last of the chat, so
  // `isLastTurnVisible` is false. "Details" shows that the failure itself is still displayed.
  await openTranscript(['next'], false, [failed, userTurn('next')])
  expect(document.body.textContent).toContain('Details')
  expect(document.body.textContent).not.toContain('Retry')
})

const searchFor = (text: string) =>
  act(async () => {
    const field = document.querySelector('input')
    // Uses the setter of the prototype because React tracks values assigned on the element itself
    // and would ignore the input event as no change.
    Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')?.set?.call(field, text)
    field?.dispatchEvent(new Event('input', { bubbles: true }))
  })

// The deleted "second" lies between the newest message and the match, so loading must go on past a
// turn that adds nothing visible.
test('a search in older messages continues past hidden ones', async () => {
  await openTranscript(['second'], true)
  await searchFor('first')
  await pressButton('Search older messages too')
  expect(document.body.textContent).toContain('1 / 1')
})

const STARTER_PROMPT =
  'Show me what you can do with what I’ve connected. List what you can reach, offer three ways to start, and ask me which one I want.'

// The second case sets nothing but the text, so only the wording can mark it as a starter prompt.
test.each<[string, Partial<UserMessageItem>]>([
  ['instructions of a scheduled task', { text: 'Water the plants', origin: 'automation' }],
  ['starter prompts', { text: STARTER_PROMPT }],
])('the search opens %s if the current match is in them', async (_, fields) => {
  const item: UserMessageItem = { type: 'user', id: 'm', at: 0, text: '', ...fields }
  await openTranscript([], true, [{ id: 'q', items: [item], copyText: '' }])
  // Takes the last word, "plants" or "want.", which must be missing while the message is
  // collapsed.
  const word = item.text.split(' ').at(-1) ?? ''
  expect(document.body.textContent).not.toContain(word)
  await searchFor(word)
  expect(document.querySelector('[data-testid=in-chat-match-active]')?.textContent).toBe(word)
  // Clearing the search has to collapse the message again: it is open only for the sake of the
  // match.
  await searchFor('')
  expect(document.body.textContent).not.toContain(word)
})
