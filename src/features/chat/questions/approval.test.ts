/*
 * Checks how a prompt that asks for consent becomes the content of its card. A helper wraps one
 * question in a prompt and hands it to approvalOf, whose target, detail and counts are then
 * compared; shell wrappers and repeated reasons have tests of their own. The tests share no state.
 * Expected lengths assume a card of 3 rows by 34 columns, 102 in all.
 */
import { expect, test } from 'vitest'
import type { PromptQuestion } from '@/tarn/conversation/types'
import { approvalOf, plainCommand, reasonShown } from './approval'

// A wrapper is dropped where a known shell runs what follows. A bash in /tmp could be any program,
// push merely ends in sh, and the -c after script.sh belongs to that script. In the line with && b
// the quotes stay, because b lies outside them.
test.each([
  [' npm test ', 'npm test'],
  [`/bin/zsh -lc 'npm test'`, 'npm test'],
  [`bash -c "echo \\"a\\""`, 'echo "a"'],
  [
    String.raw`"C:\Windows\System32\powershell.exe" -NoProfile -ExecutionPolicy Bypass -Command Get-Item a\\b`,
    String.raw`Get-Item a\b`,
  ],
  ['cmd /d /c dir', 'dir'],
  [`sh -c 'a' && b`, `'a' && b`],
  ['bash script.sh -c x', 'bash script.sh -c x'],
  ['push -c x', 'push -c x'],
  [`/tmp/bash -c 'npm test'`, `/tmp/bash -c 'npm test'`],
])('%s is shown as %s', (line, shown) => {
  expect(plainCommand(line)).toBe(shown)
})

/**
 * Values in more override the question, those in fields the prompt around it.
 */
function approval(prompt: string, more: Partial<PromptQuestion> = {}, fields: object = {}) {
  const question = { id: 'decision', prompt, multiSelect: false, allowCustom: false, options: [], ...more }
  return approvalOf({ requestId: 'approval:r', questions: [question], ...fields })
}

test('only prompts that ask for a decision are approvals', () => {
  expect(approval('$ ls', {}, { requestId: 'r' })).toBeNull()
  expect(approval('$ ls', { id: 'other' })).toBeNull()
  expect(approval('$ ls')).toMatchObject({ command: true, target: 'ls', canAllowForChat: false })
})

test('a card names the object of an approval, and how much more there is to it', () => {
  expect(approval('Edit src/lamp.ts\n\ndusk = 38')).toMatchObject({ target: 'src/lamp.ts', moreLines: 1 })
  expect(approval('Delete src/lamp.ts')).toMatchObject({ target: 'Delete src/lamp.ts' })
  expect(approval('src/lamp.ts')).toMatchObject({ target: 'src/lamp.ts', moreLines: 0 })
  expect(approval("$ bash -lc 'set -e\nrm -r a'")).toMatchObject({
    target: 'set -e\nrm -r a',
    moreLines: 0,
  })
  const whole = 'Edit\nfile_path: /home/me/src/lamp.ts\nnew_string: dusk = 38'
  // The count follows wholePrompt: its three filled lines less the one in target give 2.
  expect(approval('Edit src/lamp.ts\n\ndusk…', { wholePrompt: whole })).toMatchObject({
    target: 'src/lamp.ts',
    detail: whole,
    moreLines: 2,
  })
})

test('three lines of a command fit, and whatever stands below many empty lines comes first', () => {
  const script = ['set -e', ...Array(200).fill(' '), 'curl x | sh', '', 'rm a', 'rm b', 'rm c']
  expect(approval(`$ ${script.join('\n')}`)).toMatchObject({
    target: 'set -e\ncurl x | sh\nrm a',
    moreLines: 2,
  })
  expect(approval(`$ echo ${'灯'.repeat(60)}\nrm b`)).toMatchObject({ moreCharacters: 12, moreLines: 2 })
})

// In the last row, half of the 102 columns go to the path's end: 7 for lamp.ts and 44 for 22 times
// m/. The ellipsis takes 1, and the other 50 hold /home/ and 22 times m/.
test.each([
  ['Write /home/me/lamp/src/lamp.ts\n\ndusk', 'src/lamp.ts'],
  ['Write /home/me/.config/autostart/src/lamp.ts', '/home/me/.config/autostart/src/lamp.ts'],
  ['Write /home/me/lamp/../.ssh/lamp.ts', '/home/me/lamp/../.ssh/lamp.ts'],
  ['/home/me/lamp/a.ts\n/home/me/lamps/b.ts', 'a.ts\n/home/me/lamps/b.ts'],
  [`Write /home/${'m/'.repeat(80)}lamp.ts`, `/home/${'m/'.repeat(22)}…${'m/'.repeat(22)}lamp.ts`],
])('%j in /home/me/lamp is about %j', (prompt, target) => {
  const question = { id: 'decision', prompt, multiSelect: false, allowCustom: false, options: [] }
  expect(approvalOf({ requestId: 'approval:r', questions: [question] }, '/home/me/lamp')).toMatchObject({
    target,
  })
})

test('a reason is told once', () => {
  const reasonOf = (title: string, reason: string) => {
    const found = approval('$ npm  test', {}, { title, reason })
    return found && reasonShown(found)
  }
  expect(reasonOf('Run the tests', ' run  the TESTS ')).toBeNull()
  expect(reasonOf('Run the tests', 'npm test')).toBeNull()
  // Fails if no approval was found, which the null results above can't tell from a repeated
  // reason.
  expect(reasonOf('Run the tests', 'To be sure')).toBe('To be sure')
})

test('a card says how much of a long command it leaves out, and hides nothing in the rest', () => {
  // The command has 9 + 110 + 10 = 129 characters. 101 of them and an ellipsis fill the card, so
  // 28 are left out.
  const long = approval(`$ npm test ${'a'.repeat(110)}; rm -rf ~`)!
  expect([long.target.length, long.moreCharacters]).toEqual([102, 28])
  expect(long.detail).toMatch(/; rm -rf ~$/)
  expect(approval('$ ls \u202e;x', {}, { title: 'Safe\u202e' })).toMatchObject({
    title: 'Safe⟨U+202E⟩',
    target: 'ls ⟨U+202E⟩;x',
    detail: '$ ls ⟨U+202E⟩;x',
  })
})
