/*
 * Checks a running demo desktop from the phone's side while requests are refused, delayed, lost or
 * held back, and across restarts. The desktop object sets up the faults, moves the clock and
 * reports what was stored; the phone sends the requests. With time set to 'by hand', a delay runs
 * out only through advance(), so a test decides itself whether a fault expires or is cleared. To
 * show that something has not happened, the tests let turns of the event loop pass instead of
 * milliseconds.
 */
import { randomUUID } from 'node:crypto'
import { expect, test } from 'vitest'
import { startDemoDesktop } from './startDemoDesktop.ts'
import { TestPhone } from './testing/testPhone.ts'

const threadId = 'thread-tests'

/** Waits several times longer than a response takes, measured in turns of the event loop. */
async function waitSomeTicks(): Promise<void> {
  for (let turn = 0; turn < 100; turn++) await new Promise(resolve => setImmediate(resolve))
}

test('a desktop in its own process stores every message exactly once, despite random faults and restarts', async () => {
  const seed = Math.floor(Math.random() * 1e9)
  const desktop = await startDemoDesktop({ ownProcess: true, speed: 1000 })
  try {
    let phone = await TestPhone.pair(desktop)
    const { bearer } = phone
    // Faults start only after pairing, so the bearer needed for every reconnect is already there.
    await desktop.startRandomFaults({ seed, oneIn: 3, upToMs: 5 })

    /** Sends a command under the same id until it succeeds, and reconnects as often as necessary. */
    async function sendUntilAnswered(command: object): Promise<void> {
      // A reply other than Success is retried at once. A throw, also from a failed reconnect,
      // first gives up one turn of the event loop, so that closing sockets can be noticed.
      for (;;) {
        try {
          if (!phone.isOpen) phone = await TestPhone.connect(desktop.origin, bearer)
          const exit = await phone.requestResult('orchestration.dispatchCommand', command)
          if (exit._tag === 'Success') return
        } catch {
          await new Promise(resolve => setImmediate(resolve))
        }
      }
    }
    // The texts must differ, because messages are counted by text. "message 1" is also the
    // beginning of "message 10", so a count of 1 holds only if whole texts are compared.
    const texts = Array.from({ length: 40 }, (_, index) => `message ${index}`)
    for (const text of texts) {
      // Both ids are drawn here, outside the retry loop. Drawn anew for each attempt, they would
      // make a retry look like a new message.
      const message = { messageId: randomUUID(), role: 'user', text, attachments: [] }
      await sendUntilAnswered({ type: 'thread.turn.start', commandId: randomUUID(), threadId, message })
    }

    await desktop.clearFaults()
    const counts = await Promise.all(texts.map(text => desktop.countMessages(text)))
    // A count of 0 means a lost message, 2 a message stored twice. The seed in the failure text
    // identifies the run.
    expect(counts, `seed ${seed}`).toEqual(texts.map(() => 1))
  } finally {
    await desktop.close()
  }
})

test('the desktop refuses the requests that it is told to refuse, and sends nothing while it is stalled', async () => {
  const desktop = await startDemoDesktop()
  const phone = await TestPhone.pair(desktop)
  const refusal = { code: 'BUSY', retryable: true, retryAfterMs: 40 }
  // The last argument limits the refusal to one request: the first status call fails, the second
  // succeeds.
  await desktop.refuse('git.status', 'Not now.', refusal, 1)
  const status = () => phone.requestResult('git.status', { cwd: '/home/demo/logbook' })
  expect((await status()).cause.error).toEqual({ message: 'Not now.', ...refusal })
  expect((await status())._tag).toBe('Success')

  let responseCount = 0
  const requestConfig = () => phone.request('server.getConfig').then(() => responseCount++)
  const first = requestConfig()
  // This first request is the control: its response arrives within the wait, so a count that stays
  // at 1 after the stall means that the second response is held back.
  await waitSomeTicks()
  expect(responseCount).toBe(1)
  await desktop.stall()
  const second = requestConfig()
  await waitSomeTicks()
  expect(responseCount).toBe(1)
  await desktop.resume()
  // Completes only if the held response is delivered after resume() and not discarded.
  await Promise.all([first, second])
  await desktop.close()
})

test('a command that a fault kept from running is recorded under its own type', async () => {
  const desktop = await startDemoDesktop()
  const phone = await TestPhone.pair(desktop)
  const rename = () => phone.command('thread.meta.update', { threadId, title: 'Lamp' })
  await desktop.refuse('thread.meta.update', 'Not now.', {}, 1)
  await expect(rename()).rejects.toThrow('Not now.')
  await rename()
  await desktop.injectFault('thread.meta.update', { kind: 'unheard' })
  await expect(rename()).rejects.toThrow('Dropped')
  // The log is asked for the command's own type. Its three entries follow the order of the
  // attempts, including the two that failed for the phone.
  const requests = await desktop.receivedRequests('thread.meta.update')
  expect(requests.map(({ outcome }) => outcome)).toEqual(['refused', 'answered', 'lost'])
  await desktop.close()
})

test('a delayed command is released when the faults of its type are cleared', async () => {
  const desktop = await startDemoDesktop({ time: 'by hand' })
  const phone = await TestPhone.pair(desktop)
  // The clock is never advanced in this test, so the 60 seconds can't run out and only clearFaults
  // can release the command.
  await desktop.injectFault('thread.meta.update', { kind: 'late', ms: 60_000 })
  let isRenamed = false
  void phone.command('thread.meta.update', { threadId, title: 'Lamp' }).then(() => {
    isRenamed = true
  })
  // Without this wait, the false below could simply mean that the command had not reached the
  // desktop yet.
  await desktop.untilReceived('thread.meta.update')
  await waitSomeTicks()
  expect(isRenamed).toBe(false)
  await desktop.clearFaults('thread.meta.update')
  await waitSomeTicks()
  expect(isRenamed).toBe(true)
  await desktop.close()
})

test('HTTP responses wait while the desktop is stalled, and are lost with the connection', async () => {
  const desktop = await startDemoDesktop({ time: 'by hand' })
  const { bearer } = await TestPhone.pair(desktop)
  const tag = 'GET /api/auth/session'
  /** Starts a request whose response is ready, but is sent only when the fault is cleared. */
  const startRequest = async (times: number) => {
    await desktop.injectFault(tag, { kind: 'late', ms: 60_000 })
    const results: unknown[] = []
    // An empty list means that the request is still pending; afterwards it holds either the status
    // or 'lost'. Handling the rejection here also keeps a dropped connection from failing the test
    // as an unhandled error.
    fetch(`${desktop.origin}/api/auth/session`, { headers: { authorization: `Bearer ${bearer}` } }).then(
      ({ status }) => results.push(status),
      () => results.push('lost'),
    )
    // Counts all requests with this tag since the start, which is why the second call passes 2.
    await desktop.untilReceived(tag, times)
    await waitSomeTicks()
    // The caller gets the live array, so a result that arrives later still shows up in it.
    return results
  }

  const stalled = await startRequest(1)
  await desktop.stall()
  // Clearing the delay makes the response due, but the stall must still hold it until resume().
  await desktop.clearFaults(tag)
  await waitSomeTicks()
  expect(stalled).toEqual([])
  await desktop.resume()
  await waitSomeTicks()
  expect(stalled).toEqual([200])

  const dropped = await startRequest(2)
  // The connection has to go before the delay is cleared; otherwise the response could still
  // arrive with status 200.
  await desktop.dropConnections()
  await desktop.clearFaults(tag)
  await waitSomeTicks()
  expect(dropped).toEqual(['lost'])
  await desktop.close()
})

test('a stall that was cleared does not end the next one', async () => {
  const desktop = await startDemoDesktop({ time: 'by hand' })
  const phone = await TestPhone.pair(desktop)
  await desktop.injectFault('server.getConfig', { kind: 'stall', ms: 1000 })
  const first = phone.request('server.getConfig')
  await desktop.untilReceived('server.getConfig')
  await desktop.clearFaults()
  await first
  await desktop.stall()
  let isAnswered = false
  void phone.request('server.getConfig').then(() => {
    isAnswered = true
  })
  // Reaches the moment when the first stall would have run out by itself. If its timer had
  // outlived clearFaults, it would end the second stall here.
  await desktop.advance(1000)
  await waitSomeTicks()
  expect(isAnswered).toBe(false)
  await desktop.resume()
  await waitSomeTicks()
  expect(isAnswered).toBe(true)
  await desktop.close()
})

test('a repeated command is applied only once, even a day later or after its chat was deleted', async () => {
  const desktop = await startDemoDesktop({ time: 'by hand' })
  const phone = await TestPhone.pair(desktop)
  const modelSelection = { provider: 'claudeAgent', model: 'claude-opus-5-5' }
  const chat = { threadId: 'new', projectId: 'project-logbook', title: 'New', modelSelection }
  const message = { messageId: 'words', role: 'user', text: 'First words', attachments: [] }
  const create = () => phone.command('thread.create', { ...chat, commandId: 'new' })
  const sendMessage = (commandId: string) =>
    phone.command('thread.turn.start', { threadId: 'new', commandId, message })
  await create()
  await sendMessage('words')
  // The edit makes a repetition visible: if the first command ran again, 'First words' would come
  // back.
  await phone.command('thread.message.edit-and-resend', {
    threadId: 'new',
    messageId: 'words',
    text: 'Better words',
  })
  const messageTexts = async () => (await desktop.thread('new'))?.messages.map(({ text }) => text)
  await desktop.restart()
  // The old connection must be seen to close first. The new one uses the same bearer, so the
  // pairing has to survive the restart.
  await phone.until(() => !phone.isOpen)
  const later = await TestPhone.connect(desktop.origin, phone.bearer)
  // One day: 24 × 60 × 60 × 1000 ms.
  await desktop.advance(86_400_000)
  expect(await later.command('thread.turn.start', { threadId: 'new', commandId: 'words', message })).toEqual({
    commandId: 'words',
  })
  expect(await messageTexts()).toEqual(['Better words'])

  await later.command('thread.delete', { threadId: 'new' })
  // The repeated command gets its usual answer, yet the deleted chat doesn't reappear. A new
  // command id for the same chat is refused below.
  expect(await later.command('thread.create', { ...chat, commandId: 'new' })).toEqual({ commandId: 'new' })
  expect(await desktop.thread('new')).toBeNull()
  await expect(
    later.command('thread.turn.start', { threadId: 'new', commandId: 'others', message }),
  ).rejects.toThrow('NOT_FOUND')
  await desktop.close()
})

test('the worktree of a large project is listed before all of its files are there', async () => {
  const desktop = await startDemoDesktop({ time: 'by hand' })
  const phone = await TestPhone.pair(desktop)
  const cwd = '/home/demo/lighthouse'
  const countChanges = async (cwd: string) =>
    (await phone.request('git.status', { cwd })).workingTree.files.length
  await desktop.setWorktreeDelay(60_000)
  let isCopied = false
  const worktreeRequest = { cwd, ref: 'HEAD', path: null, newBranch: 'tarn/copy' }
  const making = phone.request('git.createDetachedWorktree', worktreeRequest).then(() => {
    isCopied = true
  })
  const listed = async () => {
    const { branches } = await phone.request('git.listBranches', { cwd })
    return branches.find((branch: { name: string }) => branch.name === 'tarn/copy')?.worktreePath
  }
  let copy: string | undefined
  // Each round awaits a request, so the desktop can go on working between two looks at the list.
  while (!copy) copy = await listed()
  // Files that haven't been copied yet count as changes of the worktree, so the number falls to 0
  // once the copy is complete.
  expect(await countChanges(copy)).toBeGreaterThan(5)
  // One second short of the 60-second delay, so the request must still be open.
  await desktop.advance(59_000)
  expect(isCopied).toBe(false)
  await desktop.clearFaults()
  await making
  expect(await countChanges(copy)).toBe(0)
  await desktop.close()
})
