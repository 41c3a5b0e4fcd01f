/*
 * Gives raw text to the four parsers and compares their complete results. `toEqual` ignores fields
 * that are undefined, so the expected values can leave out a missing `description` or `notes`. In
 * the tables, each row is a text and what it should give.
 */
import { expect, test } from 'vitest'
import {
  parseAppPreview,
  parseBoardSummary,
  parseDesignSummary,
  parseMediaMetaFromContent,
} from './contentSummaries'

// `< 3` has no letter or `!` right after the bracket, so it isn't HTML. Usable `html` wins over
// `form` and keeps its spaces. The dataset with an empty name is dropped, since `id` counts only
// if the name isn't a string.
test.each<[string, unknown]>([
  ['< 3', { mode: 'empty' }],
  ['<!doctype html>x', { mode: 'html', html: '<!doctype html>x', capabilitiesCount: 0 }],
  [
    '{"html":" <p> ","form":"dashboard","capabilities":[1,2]}',
    { mode: 'html', html: ' <p> ', capabilitiesCount: 2 },
  ],
  [
    '{"files":{"b.ts":"","a.ts":""},"datasets":[{"name":"","id":"x"},{"id":"tides"},"plain"]}',
    { mode: 'dashboard', title: 'Dashboard', fileNames: ['b.ts', 'a.ts'], datasetNames: ['tides'] },
  ],
  ['{"datasets":{}}', { mode: 'empty' }],
])('parses %s as an app', (text, preview) => {
  expect(parseAppPreview(text)).toEqual(preview)
})

// "odd" is removed before the boards are numbered, so the next one becomes `board-1`. Its height
// is a string and gives 0.
test('counts the parts of designs and boards, and ignores malformed ones', () => {
  expect(
    parseDesignSummary('{"boards":["odd",{"w":199.5,"h":"9"},{"id":"b","name":" Home ","hidden":1}]}'),
  ).toEqual({
    pagesCount: 1,
    boards: [
      { id: 'board-1', name: 'Artboard 1', width: 200, height: 0, html: '', hidden: false },
      { id: 'b', name: 'Home', width: 0, height: 0, html: '', hidden: true },
    ],
  })
  // The element of type 7 is the one shape: 5 - 2 texts - 1 line - 1 image. The blank text counts,
  // but gives no snippet.
  const elements = [
    { type: 'text', text: ' a ' },
    { type: 'text', text: ' ' },
    { type: 'line' },
    { type: 'image' },
    { type: 7 },
  ]
  const ignoredElements = [{ type: 'text', isDeleted: true }, null]
  expect(parseBoardSummary(JSON.stringify({ elements: [...elements, ...ignoredElements] }))).toEqual({
    totalElements: 5,
    shapeCount: 1,
    textCount: 2,
    connectorCount: 1,
    imageCount: 1,
    textSnippets: ['a'],
  })
  expect(parseDesignSummary('{"boards":1}') ?? parseBoardSummary('plain')).toBeNull()
})

// An empty `url` is still a string, so `src` isn't used and `uri` is left out. `100%.png` can't be
// decoded and stays as it is.
test.each<[string, unknown]>([
  ['{"url":"","src":"x","name":"n","alt":"c"}', { fileName: 'n', caption: 'c' }],
  ['![ sea ](/api/x.png) more', { uri: '/api/x.png', caption: 'sea', markdown: 'more' }],
  ['[notes](C:\\notes.md)', { fileName: 'notes', path: 'C:\\notes.md' }],
  ['![](pictures/at%20dusk.png)', { path: 'pictures/at dusk.png' }],
  ['[plan](plan%20(2).pdf) (new)', { fileName: 'plan', path: 'plan (2).pdf', markdown: '(new)' }],
  ['![](at(dusk.png)', { path: 'at(dusk.png' }],
  ['![](docs/sea.png?raw=true)', { path: 'docs/sea.png' }],
  ['![](/home/my shop/sea.png)', { path: '/home/my shop/sea.png' }],
  ['[plan [2027]](plan.pdf) [new]', { fileName: 'plan [2027]', path: 'plan.pdf', markdown: '[new]' }],
  ['![[sea](sea.png) [map](map.png)', { path: 'sea.png', caption: '[sea', markdown: '[map](map.png)' }],
  ['![]()', { markdown: '![]()' }],
  ['![](file:///tmp/100%.png)', { path: '/tmp/100%.png' }],
  ['[](x.png)', { markdown: '[](x.png)' }],
  ['/home/a b.png', { path: '/home/a b.png' }],
  ['# Sea\n/home/a.png', { markdown: '# Sea\n/home/a.png' }],
  ['data:image/png;base64,xx', { uri: 'data:image/png;base64,xx' }],
])('parses %s as an image or file', (text, meta) => {
  expect(parseMediaMetaFromContent(text)).toEqual(meta)
})
