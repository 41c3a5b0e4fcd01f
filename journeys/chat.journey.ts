// Tests what surrounds the messages of a chat: approvals, questions, guests, the chat's menu, the search and new chats.
import { execFileSync } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import type { Page } from '@playwright/test'
import { startDemoDesktop } from '@tarn/demo-desktop'
import { DRAFT_SAVE_MS } from '../src/tarn/outgoing/drafts'
import { navigateTo } from './chatOptions'
import { everywhere } from './everywhere'
import { expect, Phone, test, webBuild } from './phone'
import { timeoutFactor } from './timeoutFactor'

/** Taps an entry of the chat's menu. With `isInMore`, the entry is in the sheet that opens with "More". */
async function tapMenuEntry(page: Page, name: string, isInMore = false): Promise<void> {
  // A locator is looked up anew at each use, so this one finds the menu and also the sheet that
  // "More" opens.
  const menu = page.getByRole('dialog')
  await page.getByRole('button', { name: 'Chat options' }).click()
  if (isInMore) await menu.getByRole('button', { name: 'More' }).click()
  // The exact name keeps an entry from matching another one that merely contains the same word.
  await menu.getByRole('button', { name, exact: true }).click()
}

test('the user can read the complete command before allowing it', async ({ phone }) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.openChat('lamp flicker')
  await phone.say('Please deploy it')
  await expect(page.getByText('Deploy the lamp to the harbour computer')).toBeVisible()
  await page.getByRole('button', { name: /^Show details/ }).click()
  await expect(page.getByText('sudo systemctl restart lamp')).toBeVisible()
  // The search for "Close" is limited to the details, so no other button of that name can be
  // meant.
  await page.getByTestId('approval-details').getByRole('button', { name: 'Close' }).click()
  await page.getByRole('button', { name: 'Allow once' }).click()
  // The question has to disappear once it is answered; the reply below then shows that the agent
  // went on.
  await expect(page.getByRole('button', { name: 'Allow once' })).toHaveCount(0)
  await expect(page.getByText('Deployed. The lamp restarted and is responding.')).toBeVisible()
})

test('after declining a command, the user can type right away what the agent should do instead', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  await phone.wasPaired()
  const threadId = await phone.openChat('lamp flicker')
  await phone.say('Please deploy it')
  await page.getByRole('button', { name: 'Tell Tarn what to do instead' }).click()
  // Nothing has tapped the field, so the app itself must have moved the focus there.
  await expect(phone.field).toBeFocused()
  await expect(page.getByText('All right, nothing was deployed.')).toBeVisible()
  // The turn is over.
  await expect(page.getByRole('button', { name: 'Retry' })).toBeVisible()
  // The hint has to outlast the end of the declined turn, because the user may still be about to
  // type.
  await expect(phone.field).toHaveAccessibleName('Tell Tarn what to do instead…')
  // The user continues at the computer.
  await desktop.request('orchestration.dispatchCommand', {
    type: 'thread.turn.start',
    commandId: randomUUID(),
    threadId,
    message: { messageId: randomUUID(), role: 'user', text: 'Hang on', attachments: [] },
  })
  await expect(page.getByText('Working…').first()).toBeVisible()
  // A turn that was started elsewhere makes the hint obsolete, so the field returns to its usual
  // name for a running turn.
  await expect(phone.field).toHaveAccessibleName('Ask for follow-up changes')
})

test('what the agent should do instead of a declined command is sent before the queued messages', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  await phone.wasPaired()
  const threadId = await phone.openChat('lamp flicker')
  // Two approvals are needed: after the first is declined, the second keeps the turn running, and
  // the message written meanwhile stays queued.
  await phone.say('Ask for two approvals')
  await expect(page.getByRole('button', { name: 'Tell Tarn what to do instead' })).toBeVisible()
  await phone.say('Then tell everybody')
  await page.getByRole('button', { name: 'Tell Tarn what to do instead' }).click()
  // The phone has received the response. The turn can't end before, because the agent waits for the second approval.
  await expect(phone.field).toBeFocused()
  // Matches only an enabled button, so the click can't go to one that is still disabled.
  await page.getByRole('button', { name: 'Deny', disabled: false }).click()
  // The turn is over.
  await expect(page.getByRole('button', { name: 'Retry' })).toBeVisible()
  // Written after "Then tell everybody", but expected before it. That reversed order is what the
  // test proves.
  await phone.write('Only build it')
  await phone.send()
  // Returns the texts of the user's messages in their order; for other roles the empty array adds
  // nothing to the result.
  const sentTexts = async () =>
    (await desktop.thread(threadId))?.messages.flatMap(({ role, text }) => (role === 'user' ? text : []))
  // The chat already has messages, so only the last three texts are compared. Polling allows for
  // the time until the queued message has gone out too.
  await expect
    .poll(async () => (await sentTexts())?.slice(-3))
    .toEqual(['Ask for two approvals', 'Only build it', 'Then tell everybody'])
})

test("questions are answered one after another, with the agent's options or the user's own text", async ({
  phone,
}) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.openChat('lamp flicker')
  await phone.say('I have several questions, so ask')
  // The three questions cover the three kinds of answer: one option, several options and free
  // text. The agent's reply at the end repeats them, which proves that none was lost or mixed up.
  await page.getByRole('radio', { name: 'Red' }).click()
  await page.getByRole('button', { name: 'Continue' }).click()
  await page.getByRole('checkbox', { name: 'Friday' }).click()
  await page.getByRole('checkbox', { name: 'Sunday' }).click()
  await page.getByRole('button', { name: 'Continue' }).click()
  await page.getByLabel('Type your answer').fill('Quiet nights')
  await page.getByRole('button', { name: 'Send', exact: true }).click()
  await expect(page.getByText('Noted: Red; Friday and Sunday; Quiet nights.')).toBeVisible()
})

test("a guest's message is added to a chat only after the user has approved it", async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  await phone.wasPaired()
  const chat = await phone.openChat('lamp flicker')
  await tapMenuEntry(page, 'Share')
  const sheet = page.getByTestId('guest-share-sheet')
  // The refusal is for one request, so the first attempt shows an error and the second one further
  // down succeeds.
  await desktop.refuse('guestShare.create', undefined, undefined, 1)
  await sheet.getByRole('button', { name: 'Create share link' }).click()
  await expect(sheet.getByRole('alert')).toBeVisible()
  await sheet.getByRole('button', { name: 'Close' }).click()
  await expect(sheet).toHaveCount(0)
  await tapMenuEntry(page, 'Share')
  await expect(sheet.getByRole('button', { name: 'Create share link' })).toBeVisible()
  // The error belongs to the earlier attempt and must not return with the reopened sheet. The
  // button is awaited first, because an empty sheet would have no alert either.
  await expect(sheet.getByRole('alert')).toHaveCount(0)
  await sheet.getByRole('button', { name: 'Create share link' }).click()
  await expect(sheet.getByText('Link ready · one-time invite')).toBeVisible()
  // The guest joins without any action of the test, so this step gets a longer limit, which grows
  // with the factor for slow machines.
  await expect(sheet.getByText('Robin joined this chat')).toBeVisible({ timeout: 15_000 * timeoutFactor })
  const proposal = 'Could the lamp be green on Fridays?'
  // Checked once and without polling: at this moment, before the approval, the message must not be
  // in the chat.
  expect((await desktop.thread(chat))?.messages.some(({ text }) => text === proposal)).toBe(false)
  await sheet.getByRole('button', { name: 'Send' }).click()
  await expect(sheet.getByText(proposal)).toHaveCount(0)
  // Exactly one message: the approval must neither lose it nor add it twice.
  await expect.poll(() => desktop.countMessages(proposal)).toBe(1)
  await sheet.getByRole('button', { name: 'Stop sharing' }).click()
  await expect(sheet.getByRole('button', { name: 'Create share link' })).toBeVisible()
})

test('a chat can be summarized, renamed, unpinned and archived from its menu', async ({ phone, desktop }) => {
  const { page } = phone
  await phone.wasPaired()
  const chat = await phone.openChat('lamp flicker')
  await expect(page.getByText('The lamp flickers after sunset.')).toBeVisible()
  await tapMenuEntry(page, 'Recap')
  const recap = page.getByTestId('recap-sheet')
  await expect(recap.getByText(/^The latest: /)).toBeVisible()
  await recap.getByRole('button', { name: 'Close' }).click()

  await tapMenuEntry(page, 'Rename')
  await page.getByRole('textbox', { name: 'Rename chat' }).fill('A quiet lamp')
  await page.getByRole('button', { name: 'Rename', exact: true }).click()
  await expect(page.getByRole('heading', { name: 'A quiet lamp' })).toBeVisible()
  // Read once, without polling: when the heading shows the new name, the computer has to hold it
  // already.
  expect((await desktop.thread(chat))?.title).toBe('A quiet lamp')

  // "Unpin" is in the sheet behind "More", unlike the other entries used here.
  await tapMenuEntry(page, 'Unpin', true)
  await tapMenuEntry(page, 'Archive')
  // The menu entry only opens a question; this button of the same name confirms it.
  await page.getByRole('button', { name: 'Archive', exact: true }).click()
  await expect(page).toHaveURL(/\/\?projectId=/)
  expect((await desktop.thread(chat))?.archivedAt).toBeTruthy()
})

test('an unsent message for a new chat keeps its project and copy when the user archives its chat or deletes another', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  // Checks the project, the copy and the text together, because a draft that loses one of them
  // would start the chat in the wrong place or without its words. It is used after the archiving
  // and again after the deletion.
  const expectDraft = async () => {
    await phone.sees('What should we build in Logbook?')
    await phone.sees('New copy')
    await expect(phone.field).toHaveValue('Count the pages')
  }
  await phone.wasPaired()
  await phone.open('/?projectId=project-logbook&copy=new')
  await phone.sees('New copy')
  // Offline, the message can't leave the phone. The chat is therefore still unsent when it is
  // archived, and its text has to come back as a draft.
  await desktop.goOffline()
  await phone.say('Count the pages')
  await phone.sees('Waiting for your computer')
  await tapMenuEntry(page, 'Archive')
  await page.getByRole('button', { name: 'Archive', exact: true }).click()
  await expectDraft()
  await desktop.goOnline()

  // Gives the returned draft the time it needs to be saved before another chat is opened.
  await page.waitForTimeout(DRAFT_SAVE_MS)
  await phone.openChat('lamp flicker')
  // This deletes a different chat from the one that the draft came from, and the draft has to
  // survive that as well.
  await tapMenuEntry(page, 'Delete')
  await page.getByRole('button', { name: 'Delete', exact: true }).click()
  await expectDraft()
})

test('the page of a new chat closes as soon as the user deletes the chat, even while its project is being copied', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  // Ten minutes, far longer than the test runs, so the chat stays at "Sending…" while its project
  // is being copied.
  await desktop.setWorktreeDelay(600_000)
  await phone.wasPaired()
  await phone.open('/?projectId=project-lighthouse&copy=new')
  await phone.sees('New copy')
  await phone.say('Count the waves')
  await phone.sees('Sending…')
  await tapMenuEntry(page, 'Delete')
  await page.getByRole('button', { name: 'Delete', exact: true }).click()
  // The page has to change now and not when the copy is ready, which would take the whole delay.
  await phone.sees('What should we build in Lighthouse?')
})

test('a new chat can be stopped only once its agent is working', async ({ phone, desktop }) => {
  const { page } = phone
  // Without the exact name, this would also match buttons such as "Stop Deploy the new lamp".
  const stop = page.getByRole('button', { name: 'Stop', exact: true })
  await desktop.setWorktreeDelay(600_000)
  await phone.wasPaired()
  await phone.open('/?projectId=project-lighthouse&copy=new')
  await phone.sees('New copy')
  await phone.say('Count the waves')
  await phone.sees('Sending…')
  await phone.tap('Back')
  await phone.tap('Awaiting approval: Deploy the new lamp')
  const others = page.getByTestId('working-sessions')
  // Proves that the new chat is in the list. Otherwise the missing stop button checked below could
  // simply mean a missing chat.
  await expect(others.getByRole('button', { name: 'Count the waves', exact: true })).toBeVisible()
  await expect(others.getByRole('button', { name: 'Stop Deploy the new lamp' })).toBeVisible()
  await expect(others.getByRole('button', { name: 'Stop Count the waves' })).toHaveCount(0)

  // The second case goes one step further: the computer creates the chat, but the start of its
  // turn is held back, so no agent is working yet.
  await desktop.injectFault('thread.turn.start', { kind: 'held', ms: 600_000 })
  await phone.open('/?projectId=project-logbook')
  await phone.say('Please hang')
  await expect
    .poll(async () => (await desktop.threads()).some(({ title }) => title === 'Please hang'))
    .toBe(true)
  // Give the phone enough time to learn that the computer has created the chat.
  await page.waitForTimeout(1000)
  await phone.sees('Sending…')
  // Finding no button proves something only after the wait above, when the phone has had the time
  // to show one by mistake.
  await expect(stop).toHaveCount(0)
  // With the fault gone the turn can start, and the button has to appear without any action of the
  // user.
  await desktop.clearFaults('thread.turn.start')
  await expect(stop).toBeVisible()
})

test('another chat that waits for the user can be opened with one tap', async ({ phone }) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.openChat('lamp flicker')
  await page.getByRole('button', { name: /Deploy the new lamp/ }).click()
  await expect(page.getByRole('heading', { name: 'Deploy the new lamp' })).toBeVisible()
  await expect(page.getByRole('button', { name: 'Allow once' })).toBeVisible()
})

test('the search in a chat jumps from match to match', async ({ phone }) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.openChat('lamp flicker')
  await expect(page.getByText('The lamp flickers after sunset.')).toBeVisible()
  await tapMenuEntry(page, 'Search in chat')
  const count = page.getByTestId('in-chat-search-count')
  await expect(page.getByRole('textbox', { name: 'Search in chat' })).toBeFocused()
  // Types into whatever has the focus, so it depends on the check above. The capitals show that
  // the search ignores case, since the match reads "sunset".
  await page.keyboard.type('SUNSET')
  await expect(count).toHaveText('1 / 3')
  await expect(page.getByTestId('in-chat-match-active')).toHaveText('sunset')
  // Going back from the first match wraps around to the last: from 1 of 3 to 3 of 3.
  await page.getByRole('button', { name: 'Previous match' }).click()
  await expect(count).toHaveText('3 / 3')
  await page.getByRole('button', { name: 'Close' }).click()
  await expect(page.getByTestId('in-chat-match')).toHaveCount(0)
})

test('the search in a long chat scrolls to the exact match, can include older messages, and keeps the position when it closes', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  await phone.wasPaired()
  // The chat is long enough that its early nights aren't loaded at first, which the count of "0 /
  // 0" below confirms for night 5.
  const id = await desktop.addLongChat(120)
  await phone.open(`/project/project-lighthouse/session/${id}`)
  const newest = page.getByText(/Night 120\b/).last()
  await expect(newest).toBeInViewport()
  await tapMenuEntry(page, 'Search in chat')
  await page.getByRole('textbox', { name: 'Search in chat' }).fill('night 5 brought')
  await expect(page.getByTestId('in-chat-search-count')).toHaveText('0 / 0')
  await page.getByRole('button', { name: 'Search older messages too' }).click()
  // The position has to be 1, while the total is left open. Loading older messages can take long,
  // hence the larger limit.
  await expect(page.getByTestId('in-chat-search-count')).toHaveText(/^1 \/ \d+$/, {
    timeout: 30_000 * timeoutFactor,
  })
  await expect(page.getByTestId('in-chat-match-active')).toHaveText(/night 5 brought/i)
  await expect(page.getByTestId('in-chat-match-active')).toBeInViewport()
  // This match is in a long line of code, outside the visible part.
  await page.getByRole('textbox', { name: 'Search in chat' }).fill('water 1')
  const hit = page.getByTestId('in-chat-match-active')
  // A ratio of 1 demands that the whole match is visible, so the long line must have been scrolled
  // sideways too.
  await expect(hit).toBeInViewport({ ratio: 1 })
  // The match has to stay in place while the turns around it are rendered.
  await expect.poll(() => page.getByTestId('transcript-turn').count()).toBeGreaterThan(6)
  await expect(hit).toBeInViewport({ ratio: 1 })
  // The turn is found through its highlighted match, which disappears with the search. Its title,
  // such as "Night 12.", therefore has to be read before closing.
  const matchTurn = page.getByTestId('transcript-turn').filter({ has: hit })
  const [matchTitle = ''] = /Night \d+\./.exec(await matchTurn.innerText()) ?? []
  await page.getByRole('button', { name: 'Close' }).click()
  await expect(hit).toHaveCount(0)
  // Leaves time for a late jump, which an immediate check would miss.
  await page.waitForTimeout(500)
  await expect(page.getByText(matchTitle)).toBeInViewport()
})

test.describe('with an agent at normal speed', () => {
  // At normal speed instead of the faster default, even a busy machine can open the list of steps before the agent has
  // finished.
  test.use({ speed: 1 })
  test("the list of steps scrolls along with the agent's work", async ({ phone }) => {
    // Triples the time limit of the test, because the agent works at its normal pace here.
    test.slow()
    const { page } = phone
    await phone.wasPaired()
    await phone.openChat('lamp flicker')
    await phone.say('A long run, please')
    await page.getByRole('button', { name: /Working/ }).click()
    // The test doesn't scroll, so a later step can only come into view if the list follows the
    // work by itself.
    await expect(page.getByTestId('run-sheet').getByText(/probe.js 8/)).toBeInViewport({
      timeout: 30_000 * timeoutFactor,
    })
  })
})

test('the list of steps returns to the same position after the user has read a step', async ({ phone }) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.openChat('lamp flicker')
  await phone.say('A long run, please')
  await page.getByRole('button', { name: /^Read 10 files/ }).click()
  const list = page.getByTestId('run-sheet')
  const step = list.getByText(/probe.js 8/)
  // Puts the mouse over the list, because the wheel scrolls what is under the pointer.
  await list.getByText(/probe.js 3/).hover()
  await page.mouse.wheel(0, 1000)
  await expect(step).toBeInViewport()
  await step.click()
  await expect(list.getByText('Output')).toBeVisible()
  await list.getByRole('button', { name: 'Back' }).click()
  // The step came into view only by scrolling, so a list that started at its top again would fail
  // here.
  await expect(step).toBeInViewport()
})

test('a new chat starts in the selected project', async ({ phone, desktop }) => {
  const { page } = phone
  await phone.pair()
  await page.getByRole('button', { name: 'Choose project' }).click()
  // Several buttons can match this name, and Playwright refuses to click an ambiguous locator, so
  // the last match is taken.
  await page.getByRole('button', { name: 'Logbook' }).last().click()
  await expect(page.getByRole('heading', { name: 'What should we build in Logbook?' })).toBeVisible()
  await phone.say('How was the harvest?')
  await expect(page).toHaveURL(/\/project\/project-logbook\/session\//)
  await expect.poll(() => desktop.countMessages('How was the harvest?')).toBe(1)
  const started = (await desktop.threads()).filter(({ title }) => title.includes('harvest'))
  // Comparing the whole list also proves that one chat was started and not two.
  expect(started.map(({ projectId }) => projectId)).toEqual(['project-logbook'])
})

test("a new chat never starts in the project's own folder instead of the copy that the user has picked", async ({
  page,
}) => {
  // The test changes the copies with git behind the app's back, so it starts a desktop of its own
  // in a folder whose place it knows.
  const folder = mkdtempSync(path.join(tmpdir(), 'tarn-copy-'))
  const desktop = await startDemoDesktop({ web: webBuild, folder })
  const phone = new Phone(page, desktop)
  // Turns a path as the demo computer names it into the real one: `/home/demo/lighthouse` becomes
  // `home/lighthouse` inside the temporary folder.
  const realPath = (demoPath: string) => path.join(folder, demoPath.replace('/home/demo', 'home'))
  // Converts only the working directory; paths among the arguments must be converted by the
  // caller. It throws if git fails, so a step that didn't work ends the test.
  const runGit = (cwd: string, ...args: string[]) => execFileSync('git', ['-C', realPath(cwd), ...args])
  const cwd = '/home/demo/lighthouse'
  // Creates a copy on a new branch and returns its path as the demo computer names it, the form
  // that addresses and chats use.
  const addCopy = async (newBranch: string) => {
    const request = { cwd, ref: 'HEAD', path: null, newBranch }
    const response = await desktop.request('git.createDetachedWorktree', request)
    return (response as { worktree: { path: string } }).worktree.path
  }
  // Pairs each title with the copy that the chat runs in. `null` stands for the project's own
  // folder.
  const chats = async () => (await desktop.threads()).map(({ title, worktreePath }) => [title, worktreePath])
  await phone.wasPaired()
  const usedCopy = await addCopy('storm')
  await phone.open('/projects/project-lighthouse')
  await phone.tap('storm')
  await phone.say('Count the waves')
  await expect.poll(chats).toContainEqual(['Count the waves', usedCopy])
  // The computer only lists copies with a branch.
  runGit(usedCopy, 'checkout', '--quiet', '--detach')
  // The copy is missing from the list but still exists, so the chat has to start in it and not in
  // the project's own folder.
  await phone.open(`/?projectId=project-lighthouse&copy=${usedCopy}`)
  await phone.sees('storm')
  await phone.say('Count the gulls')
  await expect.poll(chats).toContainEqual(['Count the gulls', usedCopy])

  const newCopy = await addCopy('calm')
  await phone.open('/projects/project-lighthouse')
  await phone.tap('calm')
  await phone.write('Count the ships')
  await phone.sees('calm')
  // The copy disappears after the user has picked it. With `--force`, git removes it even if it
  // contains changes.
  runGit(cwd, 'worktree', 'remove', '--force', realPath(newCopy))
  // Counted before the connection drops, so that the wait below ends only with a new request. By
  // then the phone has asked for the copies again after the removal.
  const listRequests = await desktop.receivedRequests('git.listBranches')
  await desktop.dropConnections()
  await desktop.untilReceived('git.listBranches', listRequests.length + 1)
  await phone.send()
  await phone.sees('This copy of the project is no longer on your computer.')
  await phone.tap('OK')
  // The user now knows that the copy is gone, and can send the text to the project's own folder.
  await phone.sees('Local')
  await phone.say('Count the ships')
  await expect.poll(chats).toContainEqual(['Count the ships', null])

  // An address with the copy of another project doesn't count as the user's choice, also after a restart.
  await phone.open(`/?projectId=project-logbook&copy=${usedCopy}`)
  await phone.write('Count the pages')
  await phone.sees('Local')
  // Twice the saving delay, so the draft is surely stored before the restart reads it back.
  await page.waitForTimeout(2 * DRAFT_SAVE_MS)
  await phone.start()
  await expect(phone.field).toHaveValue('Count the pages')
  await phone.sees('Local')
  await phone.send()
  await expect.poll(chats).toContainEqual(['Count the pages', null])

  // The copy disappears while the app is closed.
  const lastCopy = await addCopy('fog')
  await phone.open('/projects/project-lighthouse')
  await phone.tap('fog')
  await phone.write('Count the bells')
  await phone.sees('fog')
  await page.waitForTimeout(2 * DRAFT_SAVE_MS)
  await phone.open('/settings')
  runGit(cwd, 'worktree', 'remove', '--force', realPath(lastCopy))
  await phone.start()
  await expect(phone.field).toHaveValue('Count the bells')
  // Before, the page showed the branch "fog". With the copy gone, it has to show the name of its
  // folder, so the user still sees that a copy was picked.
  await phone.sees(path.basename(lastCopy))
  await phone.send()
  await phone.sees('This copy of the project is no longer on your computer.')
  await phone.tap('OK')
  await phone.sees('Local')
  await phone.say('Count the bells')
  await expect.poll(chats).toContainEqual(['Count the bells', null])
  // No fixture looks after this desktop, so the test closes it itself, and does so before deleting
  // the folder it works in.
  await desktop.close()
  rmSync(folder, { recursive: true })
})

everywhere("a new chat doesn't start in the copy of another project", async ({ phone, desktop }) => {
  await phone.wasPaired()
  const request = { cwd: '/home/demo/lighthouse', ref: 'HEAD', path: null, newBranch: 'storm' }
  const response = await desktop.request('git.createDetachedWorktree', request)
  const { path: copy } = (response as { worktree: { path: string } }).worktree
  await phone.open(`/?projectId=project-lighthouse&copy=${copy}`)
  await phone.sees('storm')
  await phone.say('Light it')
  // Waits for the first message to arrive before leaving, so that its chat is really started in
  // the copy.
  await desktop.untilReceived('Light it')
  await phone.tap('Back')
  await phone.sees('What should we build in Lighthouse?')
  await navigateTo(phone, `/?projectId=project-logbook&copy=${copy}`)
  await phone.sees('What should we build in Logbook?')
  // Until the copies of the project have loaded, the page shows the one from the address.
  await phone.sees('Local')
  await phone.say('Write it down')
  await desktop.untilReceived('Write it down')
  const chats = (await desktop.threads()).map(({ title, worktreePath }) => [title, worktreePath])
  // The demo computer has other chats too, so only these two have to be among them, in any order.
  expect(chats).toEqual(
    expect.arrayContaining([
      ['Light it', copy],
      ['Write it down', null],
    ]),
  )
})

everywhere(
  'a new copy of the project is only for the chat for which it was chosen',
  async ({ phone, desktop }) => {
    // Expects the project's page to be open, and returns as soon as the message is handed over;
    // callers wait for its arrival themselves.
    const startOnNewCopy = async (text: string) => {
      await phone.tap('New chat on a new copy')
      await phone.sees('New copy')
      await phone.say(text)
    }
    await phone.wasPaired()
    await phone.open('/projects/project-lighthouse')
    await startOnNewCopy('Count the waves')
    await desktop.untilReceived('Count the waves')
    await phone.tap('Back')
    // The first chat has used up the choice of a new copy, so the next one is back in the
    // project's own folder.
    await phone.sees('Local')
    await phone.say('Count the gulls')
    await desktop.untilReceived('Count the gulls')
    await navigateTo(phone, '/projects/project-lighthouse')
    // The text of a chat that couldn't start returns together with its copy.
    await desktop.refuse('thread.create', 'The keeper sleeps.', undefined, 1)
    await startOnNewCopy('Count the ships')
    await phone.tap('OK')
    await phone.sees('New copy')
    const chats = (await desktop.threads()).map(({ title, worktreePath }) => [title, worktreePath])
    // The computer chooses the path of a new copy, so any string will do for the first chat; the
    // second must have none.
    expect(chats).toEqual(
      expect.arrayContaining([
        ['Count the waves', expect.any(String)],
        ['Count the gulls', null],
      ]),
    )
  },
)

everywhere(
  'a new chat starts in the project that was chosen last, even if the user has just deselected another one',
  async ({ phone, desktop }) => {
    await phone.wasPaired()
    await phone.open('/?projectId=project-lighthouse')
    // Deselecting a project just before choosing another is the critical order: the removal must
    // not undo the later choice.
    await phone.tap('Remove Lighthouse')
    await phone.openDrawer()
    await phone.tap('New chat in Logbook')
    await phone.sees('What should we build in Logbook?')
    await phone.say('How was the harvest?')
    // The request has to have arrived before the list is read, otherwise there would be no first
    // entry to compare.
    await desktop.untilReceived('thread.create')
    const [createRequest] = await desktop.receivedRequests('thread.create')
    expect(createRequest?.payload).toMatchObject({ projectId: 'project-logbook' })
  },
)

test.describe('with a plain desktop', () => {
  test.use({ plain: true })

  test('a new chat stays open while its first message is edited', async ({ phone, page }) => {
    await phone.pair()
    await phone.say('Count the gulls')
    // The reply repeats the message, so it shows which version of the text the agent has received.
    const reply = page.getByText(/^You said: “Count the gulls/)
    await expect(reply).toBeVisible()
    // The missing stop button means that the turn has ended, so the edit doesn't meet a running
    // agent.
    await expect(page.getByRole('button', { name: 'Stop', exact: true })).toHaveCount(0)
    const address = page.url()
    // The text can also stand outside the conversation or inside the reply. Limiting the search to
    // the turn and demanding the exact text leaves the user's own message.
    await page
      .getByTestId('transcript-turn')
      .getByText('Count the gulls', { exact: true })
      .click({ button: 'right' })
    await page.getByText('Edit and resend').click()
    await page.getByRole('textbox', { name: 'Edit and resend' }).fill('Count the ships')
    await page.getByRole('dialog').getByRole('button', { name: 'Send', exact: true }).click()
    // The old reply has to disappear, which shows that the edit replaces the first message instead
    // of adding a second one below.
    await expect(reply).toHaveCount(0)
    await expect(page.getByText(/^You said: “Count the ships/)).toBeVisible()
    // The same address as before the edit means that the user is still in the same chat.
    expect(page.url()).toBe(address)
  })
})
