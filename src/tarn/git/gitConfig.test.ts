// Against git itself, with what an agent could write to mislead the phone.
import { spawnSync } from 'node:child_process'
import { randomFrom } from '@tarn/demo-desktop'
import { expect, test } from 'vitest'
import { settingsIn, wholeConfig } from './gitConfig'

/**
 * Compares `settingsIn` with git's own reading of random configs, then checks how `wholeConfig`
 * follows includes through files held in memory. The random configs are joined from these pieces,
 * which mix valid lines with broken quotes, escapes and continued lines. The line break is listed
 * three times so that it is drawn more often.
 */
const PIECES = [
  '[remote "origin"]',
  '[Remote "Ori\\"gin"]',
  '[url "https://evil.example/"]',
  '[branch.main]',
  '[core]',
  'url = https://a.example/x',
  'pushURL=/srv/b ; c',
  'insteadOf = "a # b" c',
  'pushInsteadOf = a\\\\b',
  'x',
  'name = a\\',
  'b\\n',
  '"',
  '# note \\',
  '; [core]',
  '=',
  '\\q',
  '\t ',
  '\n',
  '\n',
  '\n',
  '\r\n',
]

/**
 * Set `SEED` to the number in a failed test's name to repeat its configs. Zero or text gives a
 * random seed.
 */
const seed = Number(process.env.SEED) || Math.floor(Math.random() * 1e9)

test(`settings are read as git reads them (seed ${seed})`, () => {
  const random = randomFrom(seed)
  for (let round = 0; round < 80; round++) {
    const pieces = Array.from({ length: 2 + Math.floor(random() * 12) }, () => {
      return PIECES[Math.floor(random() * PIECES.length)]!
    })
    // The leading section gives settings a place even if no header was drawn before them.
    const config = `[core]\n${pieces.join('')}`
    const { status, stdout } = spawnSync('git', ['config', '-z', '--list', '--file', '-'], {
      input: config,
      encoding: 'utf8',
    })
    // Some versions turn tabs within a value into blanks.
    const told = stdout.replaceAll('\t', ' ').split('\0').filter(Boolean)
    // `settingsIn` must return undefined exactly when git exits with an error.
    const read = settingsIn(config)?.map(({ name, value }) => `${name}\n${value.replaceAll('\t', ' ')}`)
    // With `-z`, git separates name and value by a line break and omits it for a name without `=`.
    // Adding it makes such a name equal to one with an empty value.
    const expected = status === 0 ? told.map(each => (each.includes('\n') ? each : `${each}\n`)) : undefined
    expect(read, JSON.stringify(config)).toEqual(expected)
  }
})

test('what includes others is read with them, each in its place, and what counts only sometimes is no certain goal', async () => {
  const files: Record<string, string> = {
    '/shop/.git/a': '[include]\npath = ../b\n[remote "origin"]\nurl = a\n',
    '/shop/b': '[remote "origin"]\nurl = b\n[user]\nname = me\n',
    '/me/c': '[user]\nname = me\n',
  }
  const read = async (path: string) => files[path] ?? ''
  const whole = (text: string) => wholeConfig('/shop/.git/config', text, '/me', read)
  const { settings, isUnsure } = await whole('[include]\npath = a\n[remote "origin"]\nurl = own\n')
  const urls = settings.filter(({ name }) => name === 'remote.origin.url').map(({ value }) => value)
  // Included settings stand where the include is: `a` first includes `b`, then sets its own url,
  // and the outer file follows.
  expect([urls, isUnsure]).toEqual([['b', 'a', 'own'], false])
  // A conditional include counts as unsure if it sets a remote's url, but not if it only sets a
  // user name, as `/me/c` does.
  expect((await whole('[includeIf "gitdir:/shop/"]\npath = ../b')).isUnsure).toBe(true)
  expect((await whole('[includeIf "gitdir:/shop/"]\npath = ~/c')).isUnsure).toBe(false)
  // Now `b` includes itself, which must end as unsure instead of running forever.
  files['/shop/b'] = '[include]\npath = b\n'
  expect((await whole('[include]\npath = ../b')).isUnsure).toBe(true)
})
