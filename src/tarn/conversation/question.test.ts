/*
 * Checks how open requests in a chat's activities become the prompt that the user sees. Most tests
 * build a sample chat from request activities, pass it to `pendingQuestion` and look at the
 * result. The first ones cover which requests are open and in what order, with and without the
 * desktop's list. The others cover the content: ids, options, titles, and the short and full text
 * of an approval. The order of the activities matters, because the first open request becomes the
 * prompt.
 */
import { expect, test } from 'vitest'
import type { Thread } from '../live/projectAndThreadRecords'
import { activity, sampleChat } from '../testing/sampleChat'
import { pendingQuestion, waitsForApproval } from './question'

/**
 * `payload` is spread last, so a test can replace the default command, its kind or its detail.
 */
const approval = (requestId: string, payload: object = {}) =>
  activity(
    1,
    'approval.requested',
    { requestId, requestKind: 'command', detail: 'npm test', ...payload },
    { id: requestId },
  )
const promptOf = (payload: object) => pendingQuestion(sampleChat([approval('r', payload)]))?.questions[0]

test('open requests are asked one after another', () => {
  const both = [approval('a'), approval('b')]
  // The queue repeats the first request, so it holds the complete list and not just what comes
  // after.
  expect(pendingQuestion(sampleChat(both))).toMatchObject({
    requestId: 'approval:a',
    queue: [{ requestId: 'approval:a' }, { requestId: 'approval:b' }],
  })
  const chat = sampleChat([...both, activity(2, 'approval.resolved', { requestId: 'a' })])
  expect(pendingQuestion(chat)).toMatchObject({ requestId: 'approval:b' })
  // A single open request is returned without a queue.
  expect(pendingQuestion(chat)).not.toHaveProperty('queue')
})

test('a chat waits for an approval even if a question was asked before it', () => {
  const isWaiting = (...requests: Parameters<typeof sampleChat>[0]) => {
    const prompt = pendingQuestion(sampleChat(requests))
    return prompt && waitsForApproval(prompt)
  }
  const question = activity(0, 'user-input.requested', { requestId: 'q', questions: ['Why?'] })
  // In the third case the question is the prompt itself, and the approval is found only through
  // the queue.
  expect([isWaiting(question), isWaiting(approval('a')), isWaiting(question, approval('a'))]).toEqual([
    false,
    true,
    true,
  ])
})

test('the desktop decides which requests are open', () => {
  const open = (pendingInteractions: Thread['pendingInteractions']) =>
    pendingQuestion(sampleChat([approval('a'), approval('b')], { pendingInteractions }))?.requestId
  // An empty list means that nothing is open, although neither approval was resolved. Only a
  // missing list makes the activities decide.
  expect(open([])).toBeUndefined()
  // "b" is returned although "a" is unresolved too, because "a" is not in the list. The id without
  // an activity is skipped.
  expect(
    open([
      { requestId: 'b', status: 'pending' },
      { requestId: 'unknown', status: 'pending' },
    ]),
  ).toBe('approval:b')
  // A set `resolvedAt` outweighs the pending status.
  expect(open([{ requestId: 'a', status: 'pending', resolvedAt: 'now' }])).toBeUndefined()
})

test('a request of an unknown kind has to be answered at the computer', () => {
  // The app has no parser for this kind, but the name fits the general pattern for requests, so
  // its summary can serve as the title.
  const request = activity(2, 'sign-in.requested', { requestId: 's' }, { summary: 'Sign in to the harbour' })
  const prompt = (requestId: string) =>
    pendingQuestion(sampleChat([request], { pendingInteractions: [{ requestId, status: 'pending' }] }))
  expect(prompt('s')).toEqual({ requestId: 's', title: 'Sign in to the harbour', questions: [] })
  expect(prompt('other')).toBeNull()
  expect(pendingQuestion(sampleChat([request], { pendingInteractions: [] }))).toBeNull()
})

test('questions to which the agent gave the same id get different ids', () => {
  // The second question has no id and gets "q1" from its index, which is already taken. The last
  // one becomes "q1", a null character and "4", exactly the id that the fourth brought along. That
  // is why the fourth has to be changed as well, although it was unique when it was read.
  const questions = [{ id: 'q1' }, 'Second?', { id: 'q1' }, { id: 'q1\u00004' }, { id: 'q1' }]
  const prompt = pendingQuestion(
    sampleChat([activity(1, 'user-input.requested', { requestId: 'r', questions })]),
  )!
  expect(new Set(prompt.questions.map(({ id }) => id)).size).toBe(5)
  // The first question kept its id and has no `answersTo`, so the default stands in for it.
  expect(prompt.questions.map(({ id, answersTo = id }) => answersTo)).toEqual([
    ...['q1', 'q1', 'q1'],
    'q1\u00004',
    'q1',
  ])
})

test('an approval offers the options that the desktop allows', () => {
  expect(promptOf({})).toMatchObject({ id: 'decision', header: 'Terminal', allowCustom: false })
  expect(promptOf({})?.options.map(({ id }) => id)).toEqual(['accept', 'acceptForSession', 'decline'])
  // Only an explicit false removes the option for the session. The default payload above leaves
  // the field out and still gets it.
  expect(promptOf({ sessionApprovalAvailable: false })?.options.map(({ id }) => id)).toEqual([
    'accept',
    'decline',
  ])
})

test.each([
  ['npm test', '$ npm test'],
  ['$ npm test', '$ npm test'],
  ['Bash: {"command":"npm test"}', '$ npm test'],
  ['echo "a\\\\"; b #"', '$ echo "a\\\\"; b #"'],
  [`Bash: {"command":["grep","it's"]}`, String.raw`$ grep 'it'\''s'`],
])('the command %s is shown as %s', (detail, prompt) => {
  expect(promptOf({ detail })).toMatchObject({ prompt })
  // No full prompt is expected here, because the short one already shows the whole command.
  expect(promptOf({ detail })).not.toHaveProperty('wholePrompt')
})

test('the full prompt contains everything that would be allowed', () => {
  const new_string = `first\n${'x'.repeat(1000)}\nlast`
  const edit = promptOf({
    requestKind: 'file-change',
    detail: `Edit: ${JSON.stringify({ file_path: '/a/b/c/d.txt', new_string, replace_all: true })}`,
  })
  // 399 characters and the ellipsis make 400. The text has 1,011, so its last line appears only in
  // the full prompt.
  expect(edit?.prompt).toBe(`Edit /a/b/c/d.txt\n\n${new_string.slice(0, 399)}…`)
  expect(edit?.wholePrompt).toBe(
    `Edit\nfile_path: /a/b/c/d.txt\nnew_string:\n${new_string}\nreplace_all: true`,
  )

  // The short prompt leaves out the extra field, so the full prompt has to show it.
  const command = promptOf({ detail: 'Bash: {"command":"rm -r a","run_in_background":true}' })
  expect(command).toMatchObject({ prompt: '$ rm -r a', wholePrompt: '$ rm -r a\n\nrun_in_background: true' })

  const files = promptOf({ requestKind: 'file-change', detail: '', filePaths: ['/a/b.ts', '/c/d.ts'] })
  expect(files).toMatchObject({ prompt: '/a/b.ts\n/c/d.ts' })
  // The JSON breaks off and can't be parsed. The readable part of the command is still shown, and
  // the full prompt keeps the detail as it came.
  const cut = 'Bash: {"command":"rm -r a && cp…'
  expect(promptOf({ requestKind: 'command', detail: cut })).toMatchObject({
    prompt: '$ rm -r a && cp…',
    wholePrompt: cut,
  })
})

test.each([
  ['Read: {"file_path":"/etc/app/keys"}', 'Allow Tarn to view the contents of “keys”?'],
  ['/etc/app/keys', 'Allow Tarn to view the contents of “keys”?'],
  [
    'Grep: {"pattern":"TODO","path":"/home/me/shop/src","output_mode":"content"}',
    'Allow Tarn to view the contents of “src”?',
  ],
  ['Grep: {"pattern":"TODO"}', 'Allow this tool to run?'],
])('the request %s names only the file or folder to read', (detail, title) => {
  // The title has the last part of the path, not the search pattern. Without a path, it falls back
  // to a general question.
  const prompt = pendingQuestion(sampleChat([approval('r', { requestKind: 'file-read', detail })]))
  expect(prompt?.title).toBe(title)
})

test('an option never sends more text than the user can see', () => {
  const options = [`At sunset${' very'.repeat(100)} late, and I allow it`]
  const payload = { requestId: 'r', questions: [{ question: 'When?', options }] }
  const prompt = pendingQuestion(sampleChat([activity(1, 'user-input.requested', payload)]))
  const [option] = prompt!.questions[0]!.options
  // 9 characters for "At sunset", 390 more and the ellipsis make 400, the maximum length of a
  // label.
  expect(option?.label).toMatch(/^At sunset.{390}…$/)
  // The id is what the agent receives, so it has to be cut in the same way as the label.
  expect(option?.id).toBe(option?.label)
})

test('questions and options can be objects or plain text', () => {
  const questions = [
    'Which one?',
    { question: 'Sure?', header: 'Check', options: [{ description: 'Hm' }, { label: 'Yes' }, 3] },
  ]
  const prompt = pendingQuestion(
    sampleChat([activity(1, 'user-input.requested', { requestId: 'r', questions })]),
  )
  // An option without a label gets its index as id, here "0". The plain number 3 becomes the text
  // "3" for both, although its index is 2.
  expect(prompt).toEqual({
    requestId: 'r',
    questions: [
      { id: 'q0', prompt: 'Which one?', multiSelect: false, allowCustom: true, options: [] },
      {
        id: 'q1',
        header: 'Check',
        prompt: 'Sure?',
        multiSelect: false,
        allowCustom: true,
        options: [
          { id: '0', label: '', description: 'Hm' },
          { id: 'Yes', label: 'Yes' },
          { id: '3', label: '3' },
        ],
      },
    ],
  })
})
