/*
 * Checks how changes in the phone's text field become edits for the computer, and how such edits
 * are sent through a keyboard. The field tests play both sides with two strings: each change goes
 * through `LiveTextSentinel`, and the returned edit updates the field and the simulated screen. A
 * pause is simulated by advancing a manual clock. The later tests call `sendDesktopText` with a
 * keyboard that records its input, and look at the order, the size and the outcome of what was
 * sent.
 */
import { expect, test } from 'vitest'
import { ManualClock } from '../../testing/manualClock'
import { splitTextSafely } from './remoteTextEdit'
import { LiveTextSentinel, LIVE_TEXT_SENTINEL as START } from './remoteTypingField'
import { type RemoteKeyboard, sendDesktopText } from './sendDesktopText'

/** Creates a text field on the phone, and the computer's screen, which already shows "> ". */
function createField({ hasSmartPunctuation = false } = {}) {
  const clock = new ManualClock()
  let screen = '> '
  let field = START
  // A reset changes the field alone. The screen keeps its text, because clearing the field deletes
  // nothing on the computer.
  const live = new LiveTextSentinel({ clock, hasSmartPunctuation, onReset: value => (field = value) })
  const edit = ({ nextValue, backspaces, text }: ReturnType<LiveTextSentinel['handleChangeText']>) => {
    field = nextValue
    // Deletes by grapheme, independently of the code under test. If that code counted 👍🏽 as two
    // characters, the screen would lose one character too many.
    const characters = Array.from(new Intl.Segmenter().segment(screen), ({ segment }) => segment)
    screen = characters.slice(0, characters.length - backspaces).join('') + text
  }
  return {
    clock,
    live,
    /** Replaces the end of the field's text, as the phone's keyboard does. */
    change: (from: string, to = '') =>
      edit(live.handleChangeText(field.slice(0, field.length - from.length) + to)),
    becomes: (text: string) => edit(live.handleChangeText(text)),
    edit,
    field: () => field,
    screen: () => screen,
  }
}

test('types Chinese characters only once if the phone composes them in the field', async () => {
  const { clock, change, screen, field } = createField()
  change('', 'n')
  change('', 'i')
  // "ni" ends with a letter that isn't Chinese, so the field is kept for 8000 ms. After a reset
  // here, the phone could no longer replace "ni h", and the screen would show both versions.
  await clock.advance(5000)
  change('', ' h')
  change('ni h', '你好')
  expect(screen()).toBe('> 你好')
  // "你好" ends with a complete character, so the short delay of 1000 ms applies.
  await clock.advance(1000)
  expect(field().replaceAll(START, '')).toBe('')
  change('', '!')
  expect(screen()).toBe('> 你好!')
})

// Each sample ends with a letter by Unicode's rules, except the one with ˙, which is a symbol and
// therefore has its own place in the pattern.
test.each(['ㄋㄧˇ', 'ㄋㄧ˙', 'にほん', 'ビール', '하', 'viê'])(
  'a pause doesn’t clear the field while %s may be incomplete',
  async composed => {
    const { clock, change, field } = createField()
    change('', composed)
    await clock.advance(5000)
    expect(field()).toBe(START + composed)
  },
)

test('a letter that is typed while the field is being cleared doesn’t repeat the earlier text', async () => {
  const { clock, becomes, screen } = createField()
  becomes(`${START}ok.`)
  await clock.advance(1000)
  // This text still has one invisible character, although the reset has changed the prefix to two.
  // That identifies it as the old text, so "ok." counts as typed and only "x" is sent.
  becomes(`${START}ok.x`)
  becomes(`${START}ok.xy`)
  expect(screen()).toBe('> ok.xy')
})

test('Backspace also deletes text that is no longer in the field', () => {
  const { change, screen } = createField()
  change('', 'a👍🏽')
  change('👍🏽')
  change('a')
  expect(screen()).toBe('> ')
  // Now the invisible character itself is deleted, which sends one Backspace. The edit puts the
  // character back into the field, so the same step works again.
  change(START)
  change(START)
  expect(screen()).toBe('')
})

// The French flag stands directly before the German one, so four flag letters follow each other.
// They must be counted in pairs, or the deletion would take the wrong number of characters.
test.each(['🇩🇪', '🏴󠁧󠁢󠁳󠁣󠁴󠁿', '👨‍👩‍👧'])('Backspace deletes %s, and nothing before it', emoji => {
  const { change, screen } = createField()
  change('', `a🇫🇷${emoji}`)
  change(emoji)
  expect(screen()).toBe('> a🇫🇷')
})

// Each row has the expected text on the computer, then the complete field after each change. In
// the second row, "a-" becomes "a—": a dash in the place of a typed hyphen marks a replacement, so
// "a--" is sent. In "a — b – c", no hyphen was there before, so the dashes stay.
test.each([
  ['git --amend "it\'s"', ['git -', 'git —', 'git —amend “', 'git —amend “it’s”']],
  ['a----b', ['a-', 'a—', 'a—-', 'a——', 'a——b']],
  ['go --x', ['o -', 'o —x', 'go —x']],
  ['"ja" \'nein\' "oui"', ['„', '„ja“ ‚nein‘ «oui»']],
  ['a — b – c', ['a ', 'a —', 'a — b –', 'a — b – c']],
  ['他说“你好”——再见', ['他说“', '他说“ni', '他说“你好”', '他说“你好”——再见']],
  ['“修 bug”', ['“', '“xiu', '“修', '“修 bug”']],
  ['git --amend -m 修复——', ['git -', 'git —amend -m xiufu', 'git —amend -m 修复', 'git —amend -m 修复——']],
])('types %s, although iPhones replace quotation marks and hyphens', (typed, texts) => {
  const { becomes, screen } = createField({ hasSmartPunctuation: true })
  for (const text of texts) becomes(START + text)
  expect(screen()).toBe(`> ${typed}`)
})

test('on iPhones, keeps the quotation marks of a Chinese text after pauses', async () => {
  const { clock, change, screen } = createField({ hasSmartPunctuation: true })
  for (const [from, to] of [
    ['', '“'],
    ['', 'ni'],
    ['ni', '你'],
    ['', '”'],
    ['', '。'],
    ['', '“'],
  ]) {
    change(from!, to)
    // Long enough to clear the field after "你", but not after "“" or "ni". The later marks arrive
    // without any letter, so they depend on the script remembered from "你".
    await clock.advance(2000)
  }
  expect(screen()).toBe('> “你”。“')
})

test('types dashes and curly quotation marks of other phones and real keyboards unchanged', () => {
  const { becomes, screen } = createField()
  // The step from "-" to "—" would count as a replacement on an iPhone and send "--".
  for (const text of ['-', '—', '— „ja“ “it’s”']) becomes(START + text)
  expect(screen()).toBe('> — „ja“ “it’s”')
})

test('Backspace deletes both hyphens that the phone has joined into a dash', () => {
  const { change, screen, field } = createField({ hasSmartPunctuation: true })
  change('', 'a -')
  change('-', '—')
  expect([screen(), field()]).toEqual(['> a --', `${START}a —`])
  // One character disappears from the field, but the edit compares "a --" with "a " and sends two
  // backspaces.
  change('—')
  expect(screen()).toBe('> a ')
})

test('in browsers, sends a composed character only when it is complete', () => {
  const { live, change, edit, field, screen } = createField()
  change('', 'a')
  live.beginComposition()
  change('', 'ni')
  change('ni', '你')
  expect(screen()).toBe('> a')
  edit(live.endComposition())
  // Reports the same text a second time. It equals what was already sent, so the edit is empty and
  // "你" isn't doubled.
  change('', '')
  expect([screen(), field()]).toEqual(['> a你', `${START}a你`])
})

/**
 * `fail` can reject a text before it is recorded. Key presses don't consult it, so they succeed
 * even if typing fails.
 */
function createKeyboard(fail?: (text: string) => Error | undefined) {
  const typed: string[] = []
  const keyboard: RemoteKeyboard = {
    type: async text => {
      const failure = fail?.(text)
      if (failure) throw failure
      typed.push(text)
    },
    press: async (key, modifiers = []) => void typed.push([...modifiers, key].join('+')),
  }
  return { keyboard, typed }
}

const always = () => true

test('presses single keys on a computer that can’t type text, if there is a key for every character', async () => {
  const { keyboard, typed } = createKeyboard(() => new Error('Unknown method computer.typeText'))
  // The Backspace is pressed before typing fails, so the fallback sends the text alone and doesn't
  // delete twice.
  expect(await sendDesktopText({ backspaces: 1, text: `H${START}i \n` }, keyboard, always)).toBe('typed')
  expect(typed.splice(0)).toEqual(['backspace', 'shift+h', 'i', 'space', 'enter'])
  // The whole text is checked before the first key, so not even "h" is pressed.
  expect(await sendDesktopText({ backspaces: 0, text: 'hé' }, keyboard, always)).toBe('failed')
  expect(typed).toEqual([])
})

test('stops typing between two pieces when control ends', async () => {
  const { keyboard, typed } = createKeyboard()
  const text = 'a'.repeat(9000)
  // Control is checked before each piece. After two pieces of 4096, the remaining 808 characters
  // are not sent.
  expect(await sendDesktopText({ backspaces: 0, text }, keyboard, () => typed.length < 2)).toBe('ended')
  expect(typed.map(piece => piece.length)).toEqual([4096, 4096])
})

test('sends several backspaces at once, and types only after all of them are done', async () => {
  const { keyboard, typed } = createKeyboard()
  let roundTrips = 0
  let currentRoundTrip: Promise<void> | null = null
  // Calls made while a round trip is pending share it, so the counter shows how many groups were
  // sent one after the other.
  const waitForRoundTrip = () => {
    currentRoundTrip ??= new Promise(resolve => {
      setTimeout(() => {
        currentRoundTrip = null
        roundTrips++
        resolve()
      })
    })
    return currentRoundTrip
  }
  const distantKeyboard: RemoteKeyboard = {
    type: text => waitForRoundTrip().then(() => keyboard.type(text)),
    press: key => waitForRoundTrip().then(() => keyboard.press(key)),
  }
  expect(await sendDesktopText({ backspaces: 20, text: '灯塔' }, distantKeyboard, always)).toBe('typed')
  // 20 backspaces go out as 8, 8 and 4, and the text needs a fourth round trip.
  expect([roundTrips, typed.length, typed.at(-1)]).toEqual([4, 21, '灯塔'])
})

test('never splits a character', () => {
  // The emoji takes two units, at 4095 and 4096. A cut after 4096 units would separate them, so
  // the first piece ends one unit earlier.
  expect(splitTextSafely(`${'a'.repeat(4095)}😀`).map(piece => piece.length)).toEqual([4095, 2])
  expect(splitTextSafely('')).toEqual([])
})
