/*
 * Checks which threads are listed, how titles are cleaned, shortened and formatted, and which
 * messages become the context for a title. The tested functions get literal inputs and share no
 * state, so the tests can run in any order. Many expected values follow from limits in the tested
 * modules, such as 60 characters or 12 messages.
 */
import { describe, expect, test } from 'vitest'
import {
  formatCodexChatThreadTitle,
  inferCodexChatThreadTitleKind,
  isStructuredCodexChatThreadTitle,
} from './codexTitleFormat'
import { chatThreadIsListed } from './listedThreads'
import {
  buildPromptThreadTitleFallback,
  isGenericChatThreadTitle,
  isUsableGeneratedThreadTitle,
  promptTextWithoutContextBlocks,
  sanitizeGeneratedThreadTitle,
} from './threadTitle'
import { buildThreadTitleConversationContext, type TitleSourceMessage } from './titleContext'

test('a thread that was created in advance is listed once something has happened in it', () => {
  expect(chatThreadIsListed({ listedAfterFirstSend: true })).toBe(false)
  expect(chatThreadIsListed({ listedAfterFirstSend: true, latestUserMessageAt: '2026' })).toBe(true)
  expect(chatThreadIsListed({})).toBe(true)
  expect(chatThreadIsListed({ latestUserMessageAt: '2026', spaceItem: {} })).toBe(false)
})

describe('a title that a model suggests', () => {
  // The bird takes two UTF-16 units, so a cut after 60 would split it; the expected title drops it
  // whole and keeps 59 letters. The third case closes a reasoning tag with a different one. The
  // limit of six words adds no dots.
  test.each([
    ['<think>So,\nhm</think>\n\n```\n"Fix the login page."\n```', 'Fix the login page'],
    ['<THINK>never closed', 'New thread'],
    ['<reasoning>a</analysis>Kept<think>rest', 'Kept'],
    ['One two three four five six seven', 'One two three four five six'],
    ['x'.repeat(70), `${'x'.repeat(60)}...`],
    [`${'x'.repeat(59)}🐦 flies`, `${'x'.repeat(59)}...`],
    ['(Draft): [notes], "really"!', 'Draft notes really'],
    ['... !!!', 'New thread'],
  ])('%j', (raw, title) => {
    expect(sanitizeGeneratedThreadTitle(raw)).toBe(title)
  })

  test('is rejected if it is meaningless', () => {
    expect(['  NEW   chat ', 'new thread', '', null].some(isUsableGeneratedThreadTitle)).toBe(false)
    expect(isUsableGeneratedThreadTitle('New chat window')).toBe(true)
    // Unlike the check for usable titles, this one respects case, so `new thread` isn't the
    // generic title.
    expect([' New  thread', 'new thread'].map(isGenericChatThreadTitle)).toEqual([true, false])
  })
})

test("context that is attached to a prompt doesn't become part of the title", () => {
  // The second block has no closing tag and therefore stays. A block also needs line breaks inside
  // its tags, so the one-line `<pasted_text>` below is kept.
  const prompt = 'Why does this fail?\n\n<pasted_text>\nError: <x>\n</pasted_text>\n<file_comments>\nopen'
  expect(promptTextWithoutContextBlocks(prompt)).toBe('Why does this fail?\n<file_comments>\nopen')
  expect(promptTextWithoutContextBlocks('<pasted_text>a</pasted_text>')).toBe('<pasted_text>a</pasted_text>')
  expect(buildPromptThreadTitleFallback('\n\n<pasted_text>\nonly this\n</pasted_text>')).toBe('New thread')
})

test('titles of Codex chats consist of the day in Shanghai, the kind of work and the topic', () => {
  // In Shanghai this is 02:30 on the next day, hence 0417 although the UTC day is the 16th.
  const createdAt = '2026-04-16T18:30:00Z'
  const title = formatCodexChatThreadTitle({ topic: 'Fix crash on login', createdAt })
  expect(title).toBe('0417｜修复｜Fix crash on login')
  expect(isStructuredCodexChatThreadTitle(title)).toBe(true)
  expect(formatCodexChatThreadTitle({ topic: title, createdAt })).toBe(title)
  expect(formatCodexChatThreadTitle({ topic: 'Hello there', createdAt })).toBe('Hello there')
  expect(formatCodexChatThreadTitle({ topic: 'Fix it', createdAt: 'soon' })).toBe('Fix it')
  expect(formatCodexChatThreadTitle({ topic: 'Hello', source: 'please DEPLOY', createdAt })).toBe(
    '0417｜发布｜Hello',
  )
  // The prefix has 8 characters, which leaves 52 for the topic. Its 58 characters are cut, and the
  // dots come on top: 8 + 52 + 3 = 63.
  expect(formatCodexChatThreadTitle({ topic: `fix${'x'.repeat(55)}`, createdAt })).toHaveLength(63)
  // `guide` contains `ui`, and the pattern for design is tried before the one for documentation.
  expect(['a guide', 'docs', ''].map(inferCodexChatThreadTitleKind)).toEqual(['设计', '文档', null])
})

describe('the context for a title', () => {
  const message = (role: string, text: string, more: Partial<TitleSourceMessage> = {}) => ({
    role,
    text,
    ...more,
  })
  const replies = (count: number, text = 'reply') =>
    Array.from({ length: count }, (_, index) => message('assistant', `${text} ${index}`))

  test("is null if the user hasn't written anything", () => {
    expect(buildThreadTitleConversationContext(replies(3))).toBeNull()
    expect(buildThreadTitleConversationContext([message('user', 'Hi', { streaming: true })])).toBeNull()
  })

  test("always contains the user's last message", () => {
    // The question is older than the last 11 replies, so it is put in front of them. Of the
    // replies 0 to 19, those from 9 on remain.
    const lines = buildThreadTitleConversationContext([
      message('user', 'Old\nquestion'),
      ...replies(20),
    ])?.split('\n')
    expect(lines).toHaveLength(12)
    expect(lines?.[0]).toBe('User: Old question')
    expect(lines?.[1]).toBe('Assistant: reply 9')
  })

  test('keeps both ends of a long message, and lists its attachments', () => {
    const attachments = [
      { type: 'image', name: 'a.png' },
      { type: 'file' },
      { type: 'assistant-selection', text: 'this  one' },
    ]
    const context = buildThreadTitleConversationContext([
      message('user', 'a'.repeat(2500) + 'b'.repeat(2500)),
      message('user', 'Look', { attachments }),
      message('system', 'hidden'),
    ])
    expect(context).toBe(
      `User: ${'a'.repeat(718)}...${'b'.repeat(479)}\n` +
        'User: Look [image: a.png] [file] [assistant selection: this one]',
    )
  })

  test("leaves out lines that don't fit, but still takes older ones that are shorter", () => {
    // Such a line has 11 + 1 + 1150 = 1162 characters. After the 8 of `User: Go`, six of them with
    // line breaks make 6986. A seventh would make 8149, so `a` is skipped, but the short line
    // still fits.
    const long = (name: string) => message('assistant', name + 'x'.repeat(1150))
    const context = buildThreadTitleConversationContext([
      message('assistant', 'short'),
      ...['a', 'b', 'c', 'd', 'e', 'f', 'g'].map(long),
      message('user', 'Go'),
    ])
    expect(context?.length).toBeLessThanOrEqual(8000)
    expect(context?.split('\n').map(line => line.slice(0, 16))).toEqual([
      'Assistant: short',
      ...['b', 'c', 'd', 'e', 'f', 'g'].map(name => `Assistant: ${name}xxxx`),
      'User: Go',
    ])
  })
})
