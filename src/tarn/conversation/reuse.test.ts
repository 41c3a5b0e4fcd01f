import { beforeEach, expect, test } from 'vitest'
import { getLanguage, setLanguageSetting } from '@/i18n'
import { RandomThread } from '../testing/randomThread'
import { ConversationBuilder } from './buildConversation'

beforeEach(() => {
  setLanguageSetting('en')
})

const SEEDS = Number(process.env.SEEDS ?? 8)
const STEPS = 250

// SEED=… runs a single seed again, SEEDS=… runs a larger number of seeds.
const seeds = process.env.SEED ? [Number(process.env.SEED)] : Array.from({ length: SEEDS }, (_, at) => at + 1)

test.each(seeds)(
  'a conversation that is updated through random events equals a newly built one (seed %i)',
  seed => {
    const story = new RandomThread(seed)
    const builder = new ConversationBuilder()
    for (let step = 0; step < STEPS; step++) {
      story.step()
      if (step % 97 === 96) setLanguageSetting(getLanguage() === 'en' ? 'zh' : 'en')
      const reused = builder.build(story.thread, story.now)
      // Most of the time, only the end of a chat is read. Earlier turns are built by a later read, if at all.
      if (step % 7 > 0) reused.turns = reused.turns.slice(-3)
      // A deep copy shares no objects with the cached conversation.
      const rebuilt = new ConversationBuilder().build(structuredClone(story.thread), story.now)
      rebuilt.turns = rebuilt.turns.slice(-reused.turns.length)
      if (JSON.stringify(reused) !== JSON.stringify(rebuilt)) expect(reused, `step ${step}`).toEqual(rebuilt)
      expect(JSON.stringify(reused) === JSON.stringify(rebuilt), `field order in step ${step}`).toBe(true)
    }
  },
  60_000,
)
