// Scripts in which something goes wrong: failures, usage limits, lost connections, and agents that hang. To hang, a
// script waits for 2 ** 31 - 1 ms, the longest delay that timers support.
import { randomUUID } from 'node:crypto'
import { TurnFailedError } from '../agentTurn.ts'
import type { ScriptedReply } from '../scriptedReply.ts'

export const scriptedRepliesThatFail: readonly ScriptedReply[] = [
  {
    triggers: ['fail', 'crash', '失败'],
    description: 'a reply that fails halfway through',
    async run(turn) {
      // Exit code 139 is 128 + 11, the shell's way of reporting a process killed by signal 11, a
      // segmentation fault. It has to agree with the output and with the error below.
      await turn.simulateToolCall({
        do: 'run',
        command: 'node scripts/lamp.js',
        output: 'Segmentation fault',
        exitCode: 139,
      })
      await turn.streamMessage('That shouldn’t have happened. Let me take a look')
      throw new TurnFailedError('The agent process ended unexpectedly (exit code 139).')
    },
  },
  {
    triggers: ['usage limit', 'out of usage', '用量上限'],
    description: "the account's usage limit is reached",
    async run(turn) {
      // Computed once, so that the activity and the error name the same moment. At 12:00 UTC the
      // limit resets at 13:35.
      const resetsAt = new Date(turn.dependencies.clock.now() + 95 * 60_000).toISOString()
      // The sentence is cut off so that the limit strikes in the middle of a reply.
      await turn.streamMessage('Starting with the')
      turn.addThreadActivity('account.rate-limited', 'Usage limit reached', { status: 'rejected', resetsAt })
      throw new TurnFailedError("You've reached your usage limit.", {
        errorInfo: 'usageLimitExceeded',
        resetsAt,
      })
    },
  },
  {
    triggers: ['rate limit', 'too many requests', '请求过多'],
    description: 'the service asks for a 30-second wait',
    async run(turn) {
      await turn.wait(400)
      // The 30 seconds appear only in the message text. Unlike the usage limit above, this error
      // carries no separate field for the time.
      throw new TurnFailedError('Rate limit exceeded. Retry-After: 30')
    },
  },
  {
    triggers: ['overloaded', 'busy service', '繁忙'],
    description: 'the service is overloaded',
    async run(turn) {
      await turn.wait(400)
      throw new TurnFailedError('The model is experiencing high demand. Please try again later.')
    },
  },
  {
    triggers: ['lost connection', 'reconnect', '重连'],
    description: 'the agent loses its connection, retries five times and continues',
    async run(turn) {
      // Five warnings, each followed by 1.5 s, make a pause of 7.5 s. Nothing is thrown, so the
      // same turn goes on to answer.
      for (let attempt = 1; attempt <= 5; attempt++) {
        turn.addThreadActivity('runtime.warning', 'Provider retrying', {
          willRetry: true,
          message: `Reconnecting... ${attempt}/5`,
        })
        await turn.wait(1500)
      }
      await turn.streamMessage('We’re back. Where were we?')
    },
  },
  {
    triggers: ['stumble', '磕绊'],
    description: 'an agent that hits an error and keeps running until you stop it',
    async run(turn) {
      const message = 'The lamp isn’t responding.'
      // Recording an error doesn't end the turn; only throwing would. The wait that follows keeps
      // the turn running with the error already shown.
      turn.addThreadActivity('runtime.error', message, { message })
      await turn.wait(2 ** 31 - 1)
    },
  },
  {
    triggers: ['stall', 'hang', '卡住'],
    description: 'an agent that hangs until you stop it',
    async run(turn) {
      // No matching 'tool.completed' follows, so the command stays in progress for as long as the
      // script hangs.
      turn.addThreadActivity('tool.started', 'Ran a command', {
        itemType: 'command_execution',
        title: 'Ran a command',
        status: 'inProgress',
        data: { toolName: 'Bash', toolUseId: randomUUID(), input: { command: 'tail -f /var/log/lamp.log' } },
      })
      await turn.wait(2 ** 31 - 1)
    },
  },
  {
    triggers: ['rest after', '停止后'],
    description: 'an agent that hangs and takes a while to stop: “rest after 2.5 s”',
    async run(turn) {
      const { prompt, dependencies } = turn
      // Takes the first number anywhere in the prompt as seconds: "rest after 2.5 s" gives 2500
      // ms. Without a number the delay is 0.
      const ms = Number(/\d+(?:\.\d+)?/.exec(prompt.text)?.[0] ?? 0) * 1000
      try {
        // The finally block runs even when the wait is broken off by an error, and that error
        // carries on only after the extra delay.
        await turn.wait(2 ** 31 - 1)
      } finally {
        // Uses the clock directly, so this delay doesn't depend on the turn's own wait, which has
        // just ended. The void discards what after returns.
        await new Promise<void>(resolve => void dependencies.clock.after(ms, resolve))
      }
    },
  },
  {
    triggers: ['never arrive', 'lost message', '没有送达'],
    description: 'a message that never reaches the agent',
    async run(turn) {
      // The state goes from 'uncertain' to 'dead' after a minute. No message is streamed at any
      // point, and the last wait keeps the turn from finishing.
      turn.deliveryProblem = 'uncertain'
      await turn.wait(60_000)
      turn.deliveryProblem = 'dead'
      await turn.wait(2 ** 31 - 1)
    },
  },
  {
    triggers: ['compact', 'forget the old', '压缩'],
    description: 'the context window fills up, the conversation is compacted, and the model changes',
    async run(turn) {
      // The window is 91% full here and 10.5% full after the compaction. The compaction has to be
      // recorded between the two readings for the drop to make sense.
      turn.addThreadActivity('context-window.updated', 'Context window', {
        usedTokens: 182_000,
        maxTokens: 200_000,
      })
      await turn.wait(600)
      turn.addThreadActivity('context-compaction', 'Compacted the conversation')
      turn.addThreadActivity('model.rerouted', 'Switched to another model', { reason: 'high demand' })
      turn.addThreadActivity('context-window.updated', 'Context window', {
        usedTokens: 21_000,
        maxTokens: 200_000,
      })
      await turn.streamMessage('I’ve freed up space and kept what matters.')
    },
  },
]
