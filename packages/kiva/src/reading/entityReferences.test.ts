/*
 * Tests entity references at three levels: decoded directly, carried through markers, and rendered
 * in whole diagrams. Marked text must both decode to characters and restore to exactly what was
 * written. The last test covers the separate letter check.
 */
import { expect, it } from 'vitest'
import { render } from '../index.ts'
import { decodeEntities, replaceEntitiesWithMarkers, restoreEntityMarkers } from './entityReferences.ts'
import { isUnicodeLetter } from './isUnicodeLetter.ts'

// Zero, surrogates and numbers above 1114111 stay as written. Decoding runs once, so the "&lt;"
// that comes from "&amp;lt;" remains.
it.each([
  ['&lt;b&gt;', '<b>'],
  ['&#65;&#x41;&amp;&apos;', "AA&'"],
  ['&#0; &#xD800; &#1114112; &nosuch; &LT', '&#0; &#xD800; &#1114112; &nosuch; &LT'],
  ['&amp;lt;', '&lt;'],
  ['&Aopf;', '𝔸'],
])('decodes %s to %s', (text, decoded) => expect(decodeEntities(text)).toBe(decoded))

it('replaces entity references by markers, which can be decoded or restored', () => {
  const text = 'a #quot;b#quot; #9829; #1a; #no end'
  const marked = replaceEntitiesWithMarkers(text)
  expect(marked).not.toMatch(/#\w+;/)
  expect(decodeEntities(marked)).toBe('a "b" ♥ #1a; #no end')
  expect(restoreEntityMarkers(marked)).toBe(text)
})

// "#12;" would be a control character, so it stays a number, while "&#9;" becomes a tab because
// "&" precedes its marker.
it.each([
  ['it&#39;s f&#x28;x&#41;', "it's f(x)"],
  ['Q&#quot;A R&D#amp;lt;', 'Q&"A R&D&lt;'],
  ['color: #fff; size: #0;', 'color: #fff; size: #0;'],
  ['Fix #12; merge #10; #129; #35;&#9;.', 'Fix #12; merge #10; #129; #\t.'],
  ['a &lt; b &amp;&amp; &amp;lt; &ne;', 'a < b && &lt; ≠'],
  ['a &nosuch; b', 'a &nosuch; b'],
])('decodes %s to %s, even after replacing references by markers', (text, decoded) => {
  const marked = replaceEntitiesWithMarkers(text)
  expect([decodeEntities(marked), restoreEntityMarkers(marked)]).toEqual([decoded, text])
})

it.each([
  'stateDiagram-v2\nA --> B : %',
  'classDiagram\nA --> B : %',
  'sequenceDiagram\nA->>B: %',
  'journey\n%: 5: Me',
  'usecase-beta\nactor A("%")',
  'flowchart TD\nA -->|%| B',
])("the semicolon of an entity reference doesn't end a statement: %s", diagram => {
  const { svg } = render(diagram.replace('%', 'it&#39;s &lt; 3 &amp; y &rarr; z'))
  // The SVG escapes the decoded "<" and "&" again, but "→" appears as itself.
  expect(svg).toContain("it's &lt; 3 &amp; y → z")
})

it("handles marker characters that aren't part of a valid marker", () => {
  // In "ﬂ°x¶y" no "ß" follows "¶", so the search resumes behind it and the text stays.
  expect(decodeEntities('ﬂ°quot¶ß ¶ß ﬂ°x¶y ﬂ°lt¶ß')).toBe('" ¶ß ﬂ°x¶y <')
  expect(decodeEntities('ﬂ°quot ¶ß')).toBe('#quot ;')
})

it('accepts letters of all scripts in the list, and nothing else', () => {
  const letters = [...'ªéж中ǁ가\u1885'].map(letter => isUnicodeLetter(letter.charCodeAt(0)))
  expect(letters).toEqual(letters.map(() => true))
  // 97 is "a": ASCII letters are rejected too, as is NaN from beyond the end.
  const nonLetters = [97, 169, 0xd7, 0x37f, 0x528, 0x3001, 0xffdd, 65501, Number.NaN].map(isUnicodeLetter)
  expect(nonLetters).toEqual(nonLetters.map(() => false))
})
