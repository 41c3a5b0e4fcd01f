// Everything that goes wrong with agents.
import { randomUUID } from 'node:crypto'
import type { Script } from '../script.ts'
import { TurnFailed } from '../turn.ts'

/**
 * Each script plays one way in which a turn can go wrong. Some throw TurnFailed, which ends run
 * with an error; others report activities and carry on, or wait for so long that in practice only
 * a stop ends them. What the user sees beforehand is sent first, because nothing after a throw is
 * reached.
 */
export const trouble: readonly Script[] = [
  {
    words: ['fail', 'crash', '失败'],
    shows: 'a reply that fails halfway through',
    async run(turn) {
      await turn.work({
        do: 'run',
        command: 'node scripts/lamp.js',
        output: 'Segmentation fault',
        exitCode: 139,
      })
      // The sentence breaks off without a full stop, as the failure comes in the middle of the
      // reply.
      await turn.say('That shouldn’t have happened. Let me take a look')
      throw new TurnFailed('The agent process ended unexpectedly (exit code 139).')
    },
  },
  {
    words: ['usage limit', 'out of usage', '用量上限'],
    shows: "the account's usage limit is reached",
    async run(turn) {
      // 95 minutes from now, by the clock of the turn's place. It's computed once, so the activity
      // and the error name the same moment.
      const resetsAt = new Date(turn.place.clock.now() + 95 * 60_000).toISOString()
      await turn.say('Starting with the')
      turn.activity('account.rate-limited', 'Usage limit reached', { status: 'rejected', resetsAt })
      throw new TurnFailed("You've reached your usage limit.", { errorInfo: 'usageLimitExceeded', resetsAt })
    },
  },
  {
    words: ['rate limit', 'too many requests', '请求过多'],
    shows: 'the service asks for a 30-second wait',
    async run(turn) {
      await turn.wait(400)
      // The length of the wait is given only in this text, so keep its wording when you change the
      // number.
      throw new TurnFailed('Rate limit exceeded. Retry-After: 30')
    },
  },
  {
    words: ['overloaded', 'busy service', '繁忙'],
    shows: 'the service is overloaded',
    async run(turn) {
      await turn.wait(400)
      throw new TurnFailed('The model is experiencing high demand. Please try again later.')
    },
  },
  {
    words: ['lost connection', 'reconnect', '重连'],
    shows: 'the agent loses its connection, retries five times and continues',
    async run(turn) {
      for (let attempt = 1; attempt <= 5; attempt++) {
        turn.activity('runtime.warning', 'Provider retrying', {
          willRetry: true,
          message: `Reconnecting... ${attempt}/5`,
        })
        await turn.wait(1500)
      }
      await turn.say('We’re back. Where were we?')
    },
  },
  {
    words: ['stumble', '磕绊'],
    shows: 'an agent that hits an error and keeps running until you stop it',
    async run(turn) {
      const message = 'The lamp isn’t responding.'
      turn.activity('runtime.error', message, { message })
      // 2,147,483,647 ms, almost 25 days, is the longest delay that a JavaScript timer accepts;
      // Node.js cuts a longer one down to 1 ms.
      await turn.wait(2 ** 31 - 1)
    },
  },
  {
    words: ['stall', 'hang', '卡住'],
    shows: 'an agent that hangs until you stop it',
    async run(turn) {
      // No matching end of the tool call is ever sent, so the command stays in progress while the
      // script waits.
      turn.activity('tool.started', 'Ran a command', {
        itemType: 'command_execution',
        title: 'Ran a command',
        status: 'inProgress',
        data: { toolName: 'Bash', toolUseId: randomUUID(), input: { command: 'tail -f /var/log/lamp.log' } },
      })
      await turn.wait(2 ** 31 - 1)
    },
  },
  {
    words: ['rest after', '停止后'],
    shows: 'an agent that hangs and takes a while to stop: “rest after 2.5 s”',
    async run(turn) {
      const { prompt, place } = turn
      // Takes the first number in the prompt as seconds: “rest after 2.5 s” gives 2500 ms. Without
      // a number it's 0.
      const ms = Number(/\d+(?:\.\d+)?/.exec(prompt.text)?.[0] ?? 0) * 1000
      try {
        await turn.wait(2 ** 31 - 1)
      } finally {
        // When the wait above is broken off by an error, this block still runs, and run doesn't
        // settle until the extra time has passed. The error then continues on its way.
        await new Promise<void>(resolve => void place.clock.after(ms, resolve))
      }
    },
  },
  {
    words: ['never arrive', 'lost message', '没有送达'],
    shows: 'a message that never reaches the agent',
    async run(turn) {
      // The delivery stays uncertain for a minute before it's declared dead, so both states can be
      // seen.
      turn.delivery = 'uncertain'
      await turn.wait(60_000)
      turn.delivery = 'dead'
      await turn.wait(2 ** 31 - 1)
    },
  },
  {
    words: ['compact', 'forget the old', '压缩'],
    shows: 'the context window fills up, the conversation is compacted, and the model changes',
    async run(turn) {
      // The two readings frame the compaction: 182,000 of 200,000 tokens, or 91 percent, before
      // it, and 21,000, or 10.5 percent, after it.
      turn.activity('context-window.updated', 'Context window', { usedTokens: 182_000, maxTokens: 200_000 })
      await turn.wait(600)
      turn.activity('context-compaction', 'Compacted the conversation')
      turn.activity('model.rerouted', 'Switched to another model', { reason: 'high demand' })
      turn.activity('context-window.updated', 'Context window', { usedTokens: 21_000, maxTokens: 200_000 })
      await turn.say('I’ve freed up space and kept what matters.')
    },
  },
]
