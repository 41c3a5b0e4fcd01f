// Scripts that use tools: commands, edits of real files, long runs, to-do lists, and agents that start other agents.
import { sampleWebsiteCss, sampleWebsiteHtml } from '../../samples/sampleWebsite.ts'
import type { Thread } from '../../workspace/workspaceTypes.ts'
import type { AgentTodoItem, AgentTurn } from '../agentTurn.ts'
import type { ScriptedReply } from '../scriptedReply.ts'

/**
 * These scripts act out an agent at work: they show tool calls with prepared results, edit project
 * files, ask for approval, start worker chats and a web server, and then sum up in a message.
 * Everything goes through the turn that is passed to run, and its dependencies give access to the
 * disk, the workspace and the chat's store. The steps are awaited one by one, so they appear in
 * the order in which they are written. Text that is shown as read from the project comes from the
 * disk, with an empty string in place of a missing file.
 */
async function readLampFile(turn: AgentTurn): Promise<void> {
  const content = turn.dependencies.disk.isFile(`${turn.cwd}/src/lamp.ts`)
    ? turn.dependencies.disk.readText(`${turn.cwd}/src/lamp.ts`)
    : ''
  await turn.simulateToolCall({ do: 'read', path: 'src/lamp.ts', content })
}

/** Waits until a worker's turn has ended. Resolves to false if the worker was stopped or deleted. */
async function waitForWorker(turn: AgentTurn, threadId: string): Promise<boolean> {
  // The loop has no time limit: it goes on for as long as the worker exists and its latest turn
  // has no completion time. It pauses before the first look too, so even a worker that ends at
  // once is noticed only after the first wait.
  for (;;) {
    await turn.wait(500)
    // The store is looked up again in each round, because a chat that was deleted in the meantime
    // can only be noticed that way.
    const worker = turn.dependencies.workspace.findThreadStore(threadId)?.current
    // A missing worker makes the comparison undefined === 'completed', which is false. A worker
    // without a turn yet has no completion time, so the loop continues. A turn that ended in any
    // state other than 'completed' also gives false.
    if (!worker || worker.latestTurn?.completedAt) return worker?.latestTurn?.state === 'completed'
  }
}

/**
 * Pairs of a path, relative to the project folder, and the text for it. Both paths lie in site,
 * the folder that the website scripts pass to the server when they start and stop it, so a new
 * folder name has to be changed there too.
 */
const websiteFiles = [
  ['site/index.html', sampleWebsiteHtml],
  ['site/style.css', sampleWebsiteCss],
] as const

/**
 * Replies of scheduled tasks, in pairs: a phrase from the task's prompt, and the reply to it. The last four belong to
 * the app's templates, which mention failures and pull requests but shouldn't fail or open one.
 */
const scheduledTaskReplies = [
  [
    'night log',
    'The lamp was lit on time. Fog rolled in at 23:40 and the horn was started. Nothing to do today.',
  ],
  ['ships are expected', 'Two ships today: the ferry at 14:10 and a freighter after dark.'],
  ['what is new', 'One new paper on the desk: the harbour master wants a reply by Friday.'],
  ['crash or urgent error', 'No new error reports. The lamp and the fog horn work.'],
  ['失败任务', '一切正常：过去 24 小时内没有异常。'],
  ['open pull requests', 'One pull request is open: all checks have passed, and it waits for your review.'],
  ['打开的拉取请求', '有一个打开的拉取请求：所有检查都已通过，正在等待你的评审。'],
] as const

/**
 * The first entry builds its triggers while the module loads, so scheduledTaskReplies must be
 * declared above this array. The test outputs can stand below it, because they are read only once
 * a script runs. The order of entries deserves care: “open pull requests” contains “pull request”,
 * the trigger of a later script that opens one.
 */
export const scriptedRepliesWithToolCalls: readonly ScriptedReply[] = [
  {
    triggers: scheduledTaskReplies.map(([phrase]) => phrase),
    description: 'what a scheduled task does: it reads a file and reports in one sentence',
    // The method isn't told which trigger matched, so it searches the table a second time to find
    // the reply that belongs to the prompt.
    async run(turn) {
      const logPath = `${turn.cwd}/docs/night-log.md`
      const content = turn.dependencies.disk.isFile(logPath) ? turn.dependencies.disk.readText(logPath) : ''
      await turn.simulateToolCall({ do: 'read', path: 'docs/night-log.md', content })
      // The phrases in the table are in lower case, so the prompt has to be as well: “What is new”
      // would otherwise not contain “what is new”. Chinese text stays as it is.
      const normalizedText = turn.prompt.text.toLowerCase()
      // The first pair whose phrase occurs in the prompt wins. “Tell me which ships are expected”
      // picks the second pair and reports two ships. If no phrase occurs, the first pair serves as
      // the reply, so there's always a text to stream.
      const [, result] =
        scheduledTaskReplies.find(([phrase]) => normalizedText.includes(phrase)) ?? scheduledTaskReplies[0]
      await turn.streamMessage(result)
    },
  },
  {
    triggers: ['run the tests', 'run tests', 'test run', '运行测试'],
    description: 'a long series of steps: reading, searching, editing, and tests that fail, then pass',
    // The edits go through editFile, but both test results are constants, so the second run passes
    // whatever the edits did. The numbers in the messages have to agree with those constants.
    async run(turn) {
      turn.addReasoning("**Looking for the tests**\n\nThe tide table's tests may cover this already.")
      await turn.simulateToolCall({
        do: 'search',
        pattern: 'nextTide',
        in: 'src',
        found: ['src/tides.ts:14:export function nextTide(', 'src/fog.ts:3:import { nextTide }'],
      })
      await readLampFile(turn)
      await turn.streamMessage('The tests are in `test/tides.test.ts`. Running them first as they are.')
      await turn.simulateToolCall(
        { do: 'run', command: 'npm test', about: 'Run the tests', output: failingTests, exitCode: 1 },
        2500,
      )
      await turn.streamMessage('One fails: the day the clocks go forward has only 23 hours.')
      // Only the first '24 * HOUR' is replaced, and a text without it comes back unchanged. The
      // part after || is used when the result is empty, so an empty file still receives some
      // content.
      await turn.editFile(
        'src/tides.ts',
        text => text.replace('24 * HOUR', 'lengthOfDay(day)') || 'export const HOUR = 3600\n',
      )
      await turn.editFile('test/tides.test.ts', text => `${text}\n${newTest}`)
      await turn.simulateToolCall(
        { do: 'run', command: 'npm test', about: 'Run the tests again', output: passingTests },
        2500,
      )
      await turn.streamMessage(
        'All 15 tests pass. The tide table assumed that every day has 24 hours; it now checks the calendar. The change is in `src/tides.ts`, and I added a test.',
      )
    },
  },
  {
    triggers: ['fix the lamp', 'edit a file', 'change a file', '修改文件'],
    description: 'edits real project files, which then appear under Changes',
    async run(turn) {
      await readLampFile(turn)
      // The approval comes before the first edit, so nothing has been written while the user
      // decides. The request names absolute paths, while editFile below gets paths relative to the
      // project.
      const decision = await turn.requestApproval({
        requestKind: 'file-change',
        detail: '',
        reason: 'Keep the lamp from flickering at dusk',
        filePaths: [`${turn.cwd}/src/lamp.ts`, `${turn.cwd}/docs/wiring.md`],
      })
      // Only 'decline' ends the script here; with any other decision it goes on to edit both
      // files.
      if (decision === 'decline') {
        await turn.streamMessage('Understood, I left both files as they are.')
        return
      }
      // The edit differs from run to run, so there's a change to show each time. The first run
      // finds no “steady” and appends the constant with the value 3. The next one matches 'steady
      // = 3', cuts off the nine characters before the digit, and writes 'steady = 4'.
      await turn.editFile('src/lamp.ts', text =>
        text.includes('steady')
          ? text.replace(/steady = \d+/, match => `steady = ${Number(match.slice(9)) + 1}`)
          : `${text}\n/** Minutes that the light must stay the same before the lamp follows it. */\nexport const steady = 3\n`,
      )
      await turn.editFile(
        'docs/wiring.md',
        text => `${text}\nThe lamp now waits until the light has settled.\n`,
      )
      await turn.streamMessage(
        'The lamp now waits until the light has settled. Two files changed: `src/lamp.ts` and `docs/wiring.md`.',
      )
    },
  },
  {
    triggers: ['long run', 'many tools', '长时间'],
    description: 'forty tool calls in a row',
    async run(turn) {
      // Ten rounds with four tool calls each make the forty calls of the description. The
      // reasoning title and the closing message also name ten sensors, so change them along with
      // the limit.
      for (let round = 1; round <= 10; round++) {
        turn.addReasoning(`**Checking sensor ${round} of 10**`)
        await turn.simulateToolCall(
          { do: 'read', path: `sensors/${round}.json`, content: `{ "id": ${round}, "ok": true }` },
          250,
        )
        await turn.simulateToolCall(
          { do: 'run', command: `node scripts/probe.js ${round}`, output: `sensor ${round}: ok` },
          600,
        )
        await turn.simulateToolCall({ do: 'search', pattern: `sensor-${round}`, in: 'src', found: [] }, 200)
        await turn.simulateToolCall(
          {
            do: 'use',
            server: 'harbour',
            tool: 'read_gauge',
            input: { sensor: round },
            output: `${round * 3} cm`,
          },
          300,
        )
      }
      await turn.streamMessage('All ten sensors are responding.')
    },
  },
  {
    triggers: ['to-do', 'todo list', 'step by step', '待办'],
    description: 'a to-do list that is ticked off while the agent works',
    async run(turn) {
      const steps = ['Read the wiring plan', 'Measure the lamp at dusk', 'Set the dimmer', 'Write it down']
      // Builds the whole list anew from the position of the current step. For position 1 the four
      // tasks are completed, in progress, pending and pending.
      const todoListAt = (currentStep: number): AgentTodoItem[] =>
        steps.map((task, index) => ({
          task,
          status: index < currentStep ? 'completed' : index === currentStep ? 'inProgress' : 'pending',
        }))
      for (let step = 0; step < steps.length; step++) {
        // The list is updated before the command starts, so the task is shown as in progress while
        // its command runs.
        turn.updateTodoList(todoListAt(step))
        await turn.simulateToolCall(
          { do: 'run', command: `./scripts/step-${step + 1}.sh`, output: 'done' },
          1500,
        )
      }
      // Position 4 lies behind the last index, 3, so no task is in progress and all four are
      // completed. Without this call the last task would stay in progress.
      turn.updateTodoList(todoListAt(steps.length))
      await turn.streamMessage('All four steps are done.')
    },
  },
  {
    triggers: ['start another session', 'start another chat', 'delegate', '另一个对话'],
    description: 'starts two more chats with agents that really work, and reports back',
    async run(turn) {
      // The prompts contain trigger phrases of scripts above: “run the tests” and, apart from the
      // capital letter, “edit a file”. Rewording them can change what the workers do.
      const jobs = [
        ['Check the fog horn', 'Please run the tests for the fog horn.'],
        ['Tidy the wiring notes', 'Edit a file: tidy the wiring notes.'],
      ] as const
      const threads = jobs.map(([title, prompt]) => {
        const { id: threadId, modelSelection } = turn.dependencies.startWorkerAgent(title, prompt)
        const { provider, model } = modelSelection
        return { threadId, title, provider, model, environment: 'local', status: 'created' }
      })
      // Both counts come from arrays of the same length, since the map above returns one thread
      // for each job.
      turn.addThreadActivity('tarn.threads.created', 'Started 2 chats', {
        operationId: `operation-${turn.id}`,
        requestedCount: jobs.length,
        createdCount: threads.length,
        threads,
      })
      await turn.streamMessage(
        `I started two chats for this: ${threads.map(each => `[${each.title}](tarn://thread/${each.threadId})`).join(' and ')}.`,
      )
      // The job list is fixed and not empty, so the first thread exists. Only this worker is
      // waited for and reported on; the second one runs without a closing activity here.
      const { threadId, title } = threads[0]!
      const hasFinished = await waitForWorker(turn, threadId)
      turn.addThreadActivity('tarn.worker.settled', hasFinished ? 'A worker finished' : 'A worker stopped', {
        source: 'worker_monitor',
        eventType: hasFinished ? 'thread.turn-diff-completed' : 'worker.stopped',
        phrase: hasFinished ? 'finished' : 'stopped',
        thread: { threadId, title, outcome: hasFinished ? 'completed' : 'stopped' },
        actions: ['open'],
      })
    },
  },
  {
    triggers: ['recent sessions', 'pick up', '最近的对话', '接手'],
    description: 'looks through recent chats and lists unfinished work',
    async run(turn) {
      // Leaves out this chat, archived chats and chats that never had a turn. The filter returns a
      // new array, so sorting it doesn't reorder the workspace's own list. The dates are compared
      // as text, with the operands swapped to put the newest first.
      const recent = turn.dependencies.workspace
        .allThreads()
        .filter(thread => thread.id !== turn.thread.id && !thread.archivedAt && thread.latestTurn)
        .sort((one, other) => other.updatedAt.localeCompare(one.updatedAt))
        .slice(0, 5)
      for (const { id: threadId, title: threadTitle } of recent) {
        await turn.simulateToolCall(
          { do: 'use', server: 'tarn', tool: 'tarn_read_thread', input: { threadId }, output: threadTitle },
          250,
        )
      }
      // Chosen from the five newest chats alone, so older unfinished work isn't mentioned. A turn
      // that is still running counts as unfinished, as does one that failed.
      const unfinished = recent.filter(thread => thread.latestTurn?.state !== 'completed')
      const line = ({ id, title }: Thread) => `- [${title}](tarn://thread/${id})`
      await turn.streamMessage(
        unfinished.length
          ? `This was left unfinished:\n\n${unfinished.map(line).join('\n')}\n\nShould I continue with the first one?`
          : 'Nothing was left unfinished. What’s next?',
      )
    },
  },
  {
    triggers: ['pull request', '拉取请求'],
    description: 'opens a pull request, which then appears in the chat',
    async run(turn) {
      await turn.simulateToolCall(
        { do: 'run', command: 'gh pr create --fill', output: 'https://example.com/lighthouse/pull/42' },
        1200,
      )
      // The command above only shows an address in its output. This event is what stores the pull
      // request with the chat. Its number and address must match the output above and the link in
      // the message below.
      turn.dependencies.threadStore.record({
        type: 'thread.meta-updated',
        payload: {
          lastKnownPr: {
            number: 42,
            title: turn.thread.title,
            url: 'https://example.com/lighthouse/pull/42',
            state: 'open',
            mergeQueued: false,
          },
        },
      })
      await turn.streamMessage('The pull request is open: [#42](https://example.com/lighthouse/pull/42).')
    },
  },
  {
    triggers: ['start the website', 'dev server', 'localhost', '启动网站'],
    description: 'starts a real development server on the computer, and links to its page',
    async run(turn) {
      for (const [file, text] of websiteFiles) {
        // A file that already exists is left alone, so changes made to the website survive another
        // start.
        if (!turn.dependencies.disk.isFile(`${turn.cwd}/${file}`)) await turn.editFile(file, () => text)
      }
      // The server is started before the command is shown, because the output needs the address
      // that only the server can give.
      const address = await turn.dependencies.workspace.devServers.startAndGetUrl(`${turn.cwd}/site`)
      await turn.simulateToolCall({ do: 'run', command: 'npm run dev', output: `Local: ${address}` }, 600)
      await turn.streamMessage(
        `The website is running: [open it here](${address}). Type “stop the website” when you’re done.`,
      )
    },
  },
  {
    triggers: ['stop the website', 'stop the dev server', '停止网站'],
    description: 'stops that server',
    async run(turn) {
      // The path must be the same one that the start script passes, since it tells the workspace
      // which server to stop.
      const stopped = turn.dependencies.workspace.devServers.stop(`${turn.cwd}/site`)
      await turn.streamMessage(stopped ? 'The website has been stopped.' : 'No website was running.')
    },
  },
  {
    triggers: ['background task', '后台任务'],
    description: 'starts a background task that you can stop, and tells you when it’s done',
    async run(turn) {
      await turn.streamMessage(
        'The gauge is being watched in the background. I’ll tell you when the tide turns.',
      )
      // The script stays here until the task ends, and the result tells how. Anything but
      // 'completed' is reported as a stopped watch.
      const end = await turn.runBackgroundTask('Watch the tide gauge', 20_000)
      await turn.streamMessage(
        end === 'completed' ? 'The tide turned at 18:42.' : 'I’ve stopped watching the gauge.',
      )
    },
  },
]

const failingTests = `> lighthouse@2.1.0 test
> node --test

✔ high water on an ordinary day (1.2ms)
✔ low water on an ordinary day (0.4ms)
✖ high water on the day the clocks go forward (0.9ms)
  AssertionError: expected 14:21, got 15:21

ℹ tests 14
ℹ pass 13
ℹ fail 1`

/**
 * One test more than in the failing run: the 14 from before and the one that the script adds,
 * which is why its closing message speaks of 15.
 */
const passingTests = `> lighthouse@2.1.0 test
> node --test

ℹ tests 15
ℹ pass 15
ℹ fail 0`

const newTest = `test('the shortest day of the year still has two tides', () => {
  assert.equal(tidesOf('2026-03-29').length, 2)
})
`
