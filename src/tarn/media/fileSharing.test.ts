/*
 * Checks which names shared files get, and which failures count as the user closing the share
 * sheet.
 */
import { expect, test } from 'vitest'
import { isShareCancelledError, toSafeFileName } from './fileSharing'

// The last row has 120 characters, of which the last 80 are kept: 76 letters and ".png", so the
// extension survives the cut. In "who?*<me>", the run "?*<" becomes a single underscore.
test.each([
  ['report', 'application/pdf', 'report.pdf'],
  ['photo', 'IMAGE/JPEG; q=1', 'photo.jpg'],
  ['a/b:c.txt', undefined, 'a_b_c.txt'],
  ['灯塔 1.png', undefined, '灯塔 1.png'],
  ['Протокол.txt', undefined, 'Протокол.txt'],
  ['한국어 (2).txt', undefined, '한국어 (2).txt'],
  ['who?*<me>|"you".txt', undefined, 'who_me_you_.txt'],
  ['harm\u202etxt.exe', undefined, 'harmtxt.exe'],
  ['report.pdf ', 'application/pdf', 'report.pdf'],
  ['1.会议纪要', 'text/plain', '1.会议纪要.txt'],
  ['A poster for Next.js', 'image/png', 'A poster for Next.js.png'],
  ['Logo of Acme.com', 'image/png', 'Logo of Acme.com.png'],
  ['photo.jpeg', 'image/png', 'photo.jpeg'],
  ['voice.mp4', 'audio/mp4', 'voice.mp4'],
  ['app.ts', 'video/mp2t', 'app.ts'],
  ['', undefined, 'file'],
  ['..', 'image/png', 'file.png'],
  [`${'a'.repeat(116)}.png`, undefined, `${'a'.repeat(76)}.png`],
])('%j of type %s is shared as %s', (name, mimeType, shared) => {
  expect(toSafeFileName(name, mimeType)).toBe(shared)
})

test('recognizes errors that only mean that the user closed the share sheet', () => {
  expect(isShareCancelledError(new DOMException('Share canceled', 'AbortError'))).toBe(true)
  // Without a name or message, the code alone must be enough, in capitals too.
  expect(isShareCancelledError({ code: 'ERR_USER_DISMISSED' })).toBe(true)
  // The text "cancel" doesn't count, because only objects and errors are examined.
  for (const failure of [new Error('Disk full'), 'cancel', null])
    expect(isShareCancelledError(failure)).toBe(false)
})
