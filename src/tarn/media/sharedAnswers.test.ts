/*
 * Checks how `SharedAnswers` shares questions, renews answers and lets go of what they hold. The
 * helper `shelf` logs what is asked and what is dropped, and numbers the answers across all keys,
 * so `b2` is the answer to the second question. Several steps await a resolved promise to let the
 * callbacks of a renewal run before the next check.
 */
import { expect, test } from 'vitest'
import { hashCacheKey } from './hashCacheKey'
import { SharedAnswers } from './sharedAnswers'

function shelf(limit: number) {
  const asked: string[] = []
  const dropped: string[] = []
  const answers = new SharedAnswers<string>(limit, value => dropped.push(value))
  // Gives a function to pass on. The key is logged once that function is called, so a shared
  // question leaves a single entry.
  const ask = (key: string) => () => {
    asked.push(key)
    return Promise.resolve(`${key}${asked.length}`)
  }
  return { answers, asked, dropped, ask, get: (key: string) => answers.get(key, ask(key)) }
}

test('views of one thing share one question, and the oldest unseen answer makes room', async () => {
  const { answers, asked, dropped, ask, get } = shelf(2)
  const closeOne = answers.view('a', ask('a'))
  const closeOther = answers.view('a', ask('a'))
  await get('a')
  closeOne()
  // With a limit of 2, c is one too many. The view that is still open protects a, so `b2` is
  // dropped.
  await get('b')
  await get('c')
  expect(asked).toEqual(['a', 'b', 'c'])
  expect(dropped).toEqual(['b2'])
  expect(answers.answer('a')).toEqual({ value: 'a1' })
  closeOther()
  // This finds the known answer and leaves a in its old place, so d pushes out `a1` and not c's
  // answer.
  await get('a')
  await get('d')
  expect(dropped).toEqual(['b2', 'a1'])
})

test('what is named anew is asked for again, and stays until the new answer is there', async () => {
  const { answers, asked, dropped, ask, get } = shelf(2)
  const look = (namedBy: string) => answers.view('a', ask('a'), namedBy)
  look('first reply')
  await get('a')
  look('first reply')
  answers.view('a', ask('a'))
  expect(asked).toEqual(['a'])
  look('second reply')
  expect(answers.answer('a')).toEqual({ value: 'a1' })
  await Promise.resolve()
  expect([answers.answer('a'), dropped]).toEqual([{ value: 'a2' }, ['a1']])
  // The failure forgets that "third reply" has named the key, but keeps `a2`. Looking again under
  // the same name therefore asks once more.
  answers.view('a', () => Promise.reject(new Error('lost')), 'third reply')
  await Promise.resolve()
  await Promise.resolve()
  expect(answers.answer('a')).toEqual({ value: 'a2' })
  look('third reply')
  await Promise.resolve()
  expect(answers.answer('a')).toEqual({ value: 'a3' })
})

test('a failure is told to those who look, and the next one who asks starts afresh', async () => {
  const { answers, get } = shelf(2)
  const failure = new Error('lost')
  // `view` catches the rejection itself, while whoever awaits `get` receives it from the same
  // promise.
  answers.view('a', () => Promise.reject(failure))
  await expect(answers.get('a', () => Promise.reject(failure))).rejects.toBe(failure)
  expect(answers.answer('a')).toEqual({ failure })
  expect(await get('a')).toBe('a1')
  expect(answers.answer('a')).toEqual({ value: 'a1' })
})

test('an answer that comes after it was forgotten lets go of what it holds', async () => {
  const { answers, dropped, get } = shelf(2)
  const late = get('a')
  // Nothing is known yet, so nothing is dropped here. `a1` goes when it arrives and its entry is
  // no longer the current one.
  answers.forget('a')
  expect(await get('a')).toBe('a2')
  await late
  expect(dropped).toEqual(['a1'])
  answers.put('a', 'own')
  expect(dropped).toEqual(['a1', 'a2'])
  expect(answers.answer('a')).toEqual({ value: 'own' })
  const tooLate = get('b')
  // "own" is dropped immediately and `b3` on arrival, which gives the order expected below.
  answers.forgetAll()
  await tooLate
  expect(dropped).toEqual(['a1', 'a2', 'own', 'b3'])
  expect([answers.answer('a'), answers.answer('b')]).toEqual([null, null])
})

test('keys become short names', () => {
  expect(hashCacheKey('')).toBe('811c9dc501000193')
  expect(hashCacheKey('abc')).toBe('1a47e90b5d4dbc66')
})
