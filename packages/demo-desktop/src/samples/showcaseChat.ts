// A sample chat that contains everything a chat can show, so that every kind of row, card and step can be checked.
import { DEMO_HOME_FOLDER } from '../machine/demoDisk.ts'
import type { Thread } from '../workspace/workspaceTypes.ts'
import type { ChatHistoryBuilder } from './chatHistoryBuilder.ts'
import { sampleCalendarPlugin } from './plugins.ts'

/**
 * Plays one scripted conversation into the builder it is given and returns the thread that the
 * builder makes of it. The script has five turns: each opens with a user message, goes on with
 * activities, answered requests or tool calls, and closes with a reply. Entries that belong
 * together are linked by nothing but repeated strings, such as a tool call id, a thread id or the
 * id of a question, so these have to be changed in pairs. The folder below serves the drawn
 * picture, whose event carries a full path rather than one relative to the project.
 */
const cwd = `${DEMO_HOME_FOLDER}/lighthouse`

/**
 * Adds to the builder it receives instead of creating one, so the caller decides the id, title and
 * start of the thread, and anything already in the builder stays in front of this script. Pass a
 * builder that isn't used for another chat. The calls form a single chain, which works because
 * every step hands back something that takes the next step; buildThread has to stay last, since it
 * gives the Thread that is returned. Activities take a kind, a summary and mostly a payload, and
 * the payload's shape differs from kind to kind, so copy from an entry of the same kind.
 */
export function buildShowcaseChat(historyBuilder: ChatHistoryBuilder): Thread {
  // Order and ids carry the meaning here. The lamp command is approved before it runs, with the
  // same text in both entries. The answer uses the question's id as its key and an option's label
  // as its value: horn gives "Only in thick fog". Both picture events share the toolCallId
  // "picture", which marks them as start and end of one call. "thread-tests" and "thread-failed"
  // return in the created, needs-you and settled events, and the first also in the link of the
  // reply. Counts in the patch headers must fit their lines: "-1,2 +1,2" covers one removed, one
  // added and one unchanged line.
  return (
    historyBuilder
      .addUserMessage('Get the lighthouse ready for the night, and ask me when you need me.')
      .addThreadActivity('turn.tasks.updated', 'Tasks updated', {
        tasks: [
          { task: 'Check the lamp', status: 'completed' },
          { task: 'Ask about the fog horn', status: 'inProgress' },
          { task: 'Write the log', status: 'pending' },
        ],
      })
      .addAnsweredRequest(
        'approval',
        { requestKind: 'command', detail: 'npm run lamp -- --test', reason: 'Test the lamp once' },
        'accept',
      )
      .addToolCalls({
        do: 'run',
        command: 'npm run lamp -- --test',
        about: 'Test the lamp once',
        output: 'lamp: ok',
      })
      .addReply('The lamp is fine. One question before I go on.')
      .addAnsweredRequest(
        'user-input',
        {
          questions: [
            {
              id: 'horn',
              header: 'Fog horn',
              question: 'Should the fog horn sound tonight?',
              options: [{ label: 'Yes' }, { label: 'Only in thick fog' }],
            },
          ],
        },
        { horn: 'Only in thick fog' },
      )
      .addToolCalls(
        { do: 'use', server: 'harbour', tool: 'set_horn', input: { when: 'thick fog' }, output: 'set' },
        {
          do: 'delegate',
          title: 'Read the forecast',
          prompt: 'Will there be fog?',
          outcome: 'Fog from four in the morning.',
        },
        { do: 'look up', query: 'fog forecast harbour', found: 'Fog from 04:00' },
      )
      .addReply('Everything is ready. The horn will sound from four in the morning if the fog is thick.')

      .addUserMessage('Draw the harbour for the log.')
      .addThreadActivity('tool.started', 'Generated an image', {
        itemType: 'image_generation',
        status: 'inProgress',
        data: { toolCallId: 'picture', itemType: 'image_generation', aspectRatio: 1.5 },
      })
      .addThreadActivity('tool.completed', 'Generated an image', {
        itemType: 'image_generation',
        status: 'completed',
        data: {
          toolCallId: 'picture',
          itemType: 'image_generation',
          kind: 'tarn.generated_image',
          path: `${cwd}/pictures/harbour.png`,
        },
      })
      .addThreadActivity('tarn-visual.shown', 'Showed a chart', {
        visualId: 'tides-this-week',
        format: 'openui',
        title: 'Tides this week',
      })
      .addReply('Here are the harbour at sunset and this week’s tides.')

      .addUserMessage('What else could help you?')
      .addThreadActivity('plugin.suggested', 'Suggested a plugin', {
        suggestionId: 'suggestion-calendar',
        suggestions: [sampleCalendarPlugin],
      })
      .addThreadActivity('secret.requested', 'Needs a secret', {
        requestId: 'tide-service',
        label: 'Tide service password',
      })
      .addReply('Your calendar, and the password for the tide service. You can enter it on the computer.')

      .addUserMessage('Then let others do the rest.')
      .addThreadActivity('tarn.threads.created', 'Started 2 chats', {
        operationId: 'operation-night',
        requestedCount: 2,
        createdCount: 2,
        threads: [
          {
            threadId: 'thread-tests',
            title: 'Tests for the tide table',
            provider: 'codex',
            model: 'gpt-6.2-astra',
            environment: 'local',
            status: 'created',
          },
          {
            threadId: 'thread-failed',
            title: 'The fog horn stays silent',
            provider: 'pi',
            model: 'pi-1',
            environment: 'worktree',
            status: 'created',
          },
        ],
      })
      .addThreadActivity('tarn.worker.needs-you', 'A worker needs you', {
        source: 'worker_monitor',
        eventType: 'approval.requested',
        phrase: 'is waiting for your approval',
        thread: { threadId: 'thread-failed', title: 'The fog horn stays silent' },
        actions: ['open', 'stop'],
      })
      .addThreadActivity('tarn.workers.settled', 'The workers are done', {
        source: 'worker_monitor',
        threads: [
          {
            threadId: 'thread-tests',
            title: 'Tests for the tide table',
            outcome: 'completed',
            result: '14 tests',
          },
          { threadId: 'thread-failed', title: 'The fog horn stays silent', outcome: 'failed' },
        ],
      })
      .addReply('Two others are working on it: [the tests](tarn://thread/thread-tests) and the fog horn.')

      .addUserMessage('And now?')
      .addThreadActivity('runtime.warning', 'Provider retrying', {
        willRetry: true,
        message: 'Reconnecting... 1/5',
      })
      .addThreadActivity('context-compaction', 'Compacted the conversation')
      .addThreadActivity('model.rerouted', 'Switched to another model', { reason: 'high demand' })
      // Two special cases: several edited files in one item, as Codex reports them, and tool calls from code that the
      // agent wrote.
      .addThreadActivity('tool.completed', 'Edited files', {
        itemType: 'file_change',
        status: 'completed',
        data: {
          item: {
            id: 'patch',
            type: 'fileChange',
            changes: {
              'src/fog.ts': {
                type: 'update',
                unified_diff: '@@ -1,2 +1,2 @@\n-const sight = 800\n+const sight = 900\n ',
              },
              'docs/fog.md': { type: 'add', unified_diff: '@@ -0,0 +1,2 @@\n+# Fog\n+Listen.' },
            },
          },
        },
      })
      .addThreadActivity('tool.completed', 'Used a tool', {
        toolName: 'execute',
        status: 'completed',
        data: {
          callID: 'code',
          tool: 'execute',
          state: { status: 'completed', input: { code: 'return await harbour.read_gauge({ sensor: 4 })' } },
          output: '212 cm',
        },
      })
      .addThreadActivity('tool.completed', 'Ran a command', {
        itemType: 'command_execution',
        status: 'declined',
        data: { toolName: 'Bash', toolUseId: 'declined', input: { command: 'rm -r log' } },
      })
      .addReply('Now we wait for the fog.')
      .buildThread()
  )
}
