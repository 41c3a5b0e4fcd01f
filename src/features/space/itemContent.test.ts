/*
 * Checks how the content of a Space item is loaded, refreshed and parsed, with no real computer.
 * `fetchWith` stands in for the connection: it answers requests by name from a plain object and
 * runs the real `fetchSpaceItemContent` on top. Several tests pass the result on to the viewer's
 * parsers, so loading and parsing are covered as one path. A request without a prepared response
 * fails with its own name, so leaving one out simulates a failure, and the error message shows
 * which request caused it.
 */
import { expect, test } from 'vitest'
import { fileKind } from '@/tarn/files/fileKind'
import { ComputerReportedError, TarnRpcError } from '@/tarn/link/requestErrors'
import type { RunCommand } from '@/tarn/methods/command'
import { createAnnotationJson, parseInlineAnnotation } from '@/tarn/space/pageAnnotations'
import {
  fetchSpaceItemContent,
  type SpaceItemContent,
  type SpaceItemReference,
  updateSpaceItemContent,
} from './itemContent'
import {
  designHtmlOf,
  mediaOf,
  parseItemSlides,
  parseItemWorkbook,
  withResolvedMediaPath,
} from './viewer/parseItemContent'

/**
 * Revision 3 is the baseline that the refresh test compares with a newer revision 4.
 */
const createPage = (kind: string) => ({ id: 'p', title: 'P', kind, revision: 3 })

/**
 * Loads an item from a fake computer. `responses` maps requests to responses. Other requests fail with their name as
 * the message.
 */
function fetchWith(reference: Partial<SpaceItemReference>, responses: Record<string, unknown>) {
  // Names are recorded before the response is looked up, so failed requests are listed too, in the
  // order they were sent.
  const requests: string[] = []
  const command = (async (name: string) => {
    requests.push(name)
    // This isn't a `ComputerReportedError`, so the loader doesn't mistake a missing response for
    // NOT_FOUND, which would mean that the page has no data yet.
    if (!Object.hasOwn(responses, name)) throw new TarnRpcError(name, undefined, { delivery: 'unsure' })
    if (responses[name] instanceof Error) throw responses[name]
    return responses[name]
  }) as RunCommand
  const content = fetchSpaceItemContent(command, { id: 'p', kind: 'page', source: 'page', ...reference })
  return { requests, content }
}

// The caller says "page", so the slide data isn't requested at first. The kind in the `pages.read`
// response triggers the third request. The drafts have no response here, which must not stop the
// page from opening.
test('if a page turns out to be slides, its slides are loaded, too', async () => {
  const { requests, content } = fetchWith(
    {},
    {
      'pages.read': { page: createPage('slides'), content: '' },
      'pageTypes.read': { page: createPage('slides'), kind: 'slides', data: '[]' },
    },
  )
  expect(await content).toMatchObject({ typed: { data: '[]' }, drafts: { unreadBecause: 'pages.drafts' } })
  expect(requests).toEqual(['pages.drafts', 'pages.read', 'pageTypes.read'])
})

// The text tells which path was taken: the old content says "stays as it is", while a new
// `pages.read` says "is loaded again". With revision 3 loaded, a list with revision 3 keeps the
// old content; revision 4 or an empty list leads to a new load.
test.each([
  ['stays as it is', 'has the same revision', [createPage('page')]],
  ['is loaded again', 'has a newer revision', [{ ...createPage('page'), revision: 4 }]],
  ['is loaded again', "isn't in the computer's list", []],
])('a page %s if it %s', async (outcome, _, pages) => {
  const page = createPage('page')
  const command = (async (name: string) =>
    ({
      'pages.list': { pages },
      // This list may have only earlier versions, so it doesn't show whether the page has changed.
      'pages.versions': { versions: [{ page }] },
      'pages.drafts': { drafts: [] },
      'pages.read': { page, content: 'is loaded again' },
    })[name]) as RunCommand
  // The empty drafts have to match the `pages.drafts` response, or the item would be loaded again
  // despite an equal revision.
  const content = { page: { page, content: 'stays as it is' }, drafts: [] } as unknown as SpaceItemContent
  const item = { id: 'p', kind: 'page', source: 'page' } as const
  expect((await updateSpaceItemContent(command, item, content, false)).page?.content).toBe(outcome)
})

test('a page with data opens if either its data or its text is complete, and otherwise reports the reason', async () => {
  const typed = { page: createPage('sheet'), kind: 'sheet', data: '{}' }
  // `pages.read` fails here, so the page is rebuilt from the one inside the data response, with
  // empty text.
  expect(await fetchWith({ kind: 'sheet' }, { 'pageTypes.read': typed }).content).toMatchObject({
    page: { page: { id: 'p' }, content: '' },
    typed,
  })
  const page = (content: string) => ({ 'pages.read': { page: createPage('sheet'), content } })
  // The data request fails, but the text parses as a sheet, so it counts as complete and the
  // failure is dropped.
  expect(await fetchWith({ kind: 'sheet' }, page('Oil,Wicks\n3,4')).content).toMatchObject({
    typed: undefined,
  })
  await expect(fetchWith({ kind: 'sheet' }, page('')).content).rejects.toThrow('pageTypes.read')
  const refused = (why: string, code?: string) =>
    fetchWith({ kind: 'sheet' }, { ...page(''), 'pageTypes.read': new ComputerReportedError(why, code) })
      .content
  // NOT_FOUND opens the page as empty, while the next case, an error without that code, is passed
  // on to the caller.
  expect(await refused('This page has only text.', 'NOT_FOUND')).toMatchObject({ typed: undefined })
  await expect(refused('The disk is full.')).rejects.toThrow('The disk is full.')
  // With both requests failing, the first recorded failure wins. The drafts fail as well, but
  // their failure is caught separately and so isn't the one reported.
  await expect(fetchWith({ kind: 'sheet' }, {}).content).rejects.toThrow('pages.read')
})

test('a sheet in the editor’s format is shown as a table, never as raw data', async () => {
  const element = (type: string, ...children: unknown[]) => ({ type, children })
  const row = (...cells: string[]) => element('tr', ...cells.map(text => element('td', { text })))
  // `content` is empty, so the table can come from `richContent` alone. The paragraph case has no
  // table, so the text isn't complete and the failed data request is reported.
  const fetchWorkbook = async (...nodes: unknown[]) => {
    const page = { page: createPage('sheet'), content: '', richContent: JSON.stringify(nodes) }
    return parseItemWorkbook(await fetchWith({ kind: 'sheet' }, { 'pages.read': page }).content)
  }
  expect(await fetchWorkbook(element('table', row('Oil', 'Wicks'), row('3', '4')))).toMatchObject({
    sheets: [{ headers: ['Oil', 'Wicks'], rows: [['3', '4']] }],
  })
  await expect(fetchWorkbook(element('p', { text: '' }))).rejects.toThrow('pageTypes.read')
})

// Markdown titles lose their markup and have entities decoded, but a JSON title is literal, so the
// asterisks in "2*3*4" stay. A heading with just an image gives no title, and the slide keeps the
// whole text as its body.
test.each([
  ['from Markdown', '# **Why** R&amp;D of `lamp_2`\n\nSo.', { title: 'Why R&D of lamp_2', body: 'So.' }],
  ['from JSON', '{"slides":[{"title":"2*3*4"}]}', { title: '2*3*4', body: '' }],
  ['whose heading is only an image', '# ![](lamp.png)\n\nSo.', { body: '# ![](lamp.png)\n\nSo.' }],
])('reads the title of a slide %s', async (_, content, slide) => {
  const page = { page: createPage('slides'), content }
  expect(parseItemSlides(await fetchWith({ kind: 'slides' }, { 'pages.read': page }).content)).toEqual([
    slide,
  ])
})

// A relative path needs the chat's project to be found, while an absolute one must come out
// without a `projectId`.
test.each([
  ['pictures/dusk.png', { path: 'pictures/dusk.png', projectId: 'lighthouse' }],
  ['/tmp/dusk.png', { path: '/tmp/dusk.png' }],
])('on a page that a chat made, the image path %s is resolved as in that chat', async (path, ref) => {
  const item = { id: 'p', kind: 'image', source: 'page' } as const
  const page = { page: createPage('image'), content: `![Dusk](${path})` }
  const content = await fetchWith(item, { 'pages.read': page }).content
  expect(
    withResolvedMediaPath({ projectId: 'lighthouse' }, mediaOf(item, content, 'image', 'Dusk')).file?.ref,
  ).toEqual(ref)
})

// The link text "Fog horn" has no extension, so the name that decides the kind has to come from
// the path.
test.each([
  ['src/fog.ts', undefined],
  ['fog.log', undefined],
  // Other apps can open this file by its MIME type.
  ['fog.json', 'application/json'],
])('the file %s opens as text, no matter how the link to it is named', async (path, type) => {
  const item = { id: 'p', kind: 'file', source: 'page' } as const
  const page = { page: createPage('file'), content: `[Fog horn](${path})` }
  const { file } = mediaOf(item, await fetchWith(item, { 'pages.read': page }).content, 'file', 'Fog')
  expect([fileKind(file?.name ?? '', file?.mimeType), file?.mimeType]).toEqual(['code', type])
})

// With nothing opened before, or when that artboard has gone, the first one is shown. A matching
// id gives the HTML from the newly loaded page, not the remembered one. If two artboards share the
// id "front", the HTML decides between them, so the copy is found.
test('shows the current version of the artboard that was opened last', async () => {
  const board = (id: string, html: string) => ({ id, html, name: id, width: 0, height: 0, hidden: false })
  const fetchDesign = async (...boards: unknown[]) => {
    const page = { page: createPage('design'), content: JSON.stringify({ boards }) }
    return fetchWith({ kind: 'design' }, { 'pages.read': page }).content
  }
  const [front, back] = [board('front', '<p>Front'), board('back', '<p>Back')]
  expect(designHtmlOf(await fetchDesign(front, back), null)).toBe('<p>Front')
  expect(designHtmlOf(await fetchDesign(front, back), back)).toBe('<p>Back')
  expect(designHtmlOf(await fetchDesign(front, board('back', '<p>New back')), back)).toBe('<p>New back')
  expect(designHtmlOf(await fetchDesign(front), back)).toBe('<p>Front')
  expect(designHtmlOf(await fetchDesign(front, board('front', '<p>Copy')), board('front', '<p>Copy'))).toBe(
    '<p>Copy',
  )
})

// The caller's output is a fallback for an empty list. Without it there is nothing to show, and
// loading rejects.
test('an output that is missing in the computer’s list is shown with the data that the caller had', async () => {
  const output = { id: 'p', title: 'Tides' } as SpaceItemReference['output']
  const responses = { 'pages.outputs': { outputs: [] } }
  expect(await fetchWith({ source: 'output', output }, responses).content).toMatchObject({ output })
  await expect(fetchWith({ source: 'output' }, responses).content).rejects.toThrow(
    "Couldn't load output item",
  )
})

// Markdown passes through, code and data are fenced, and plain text has its asterisks escaped. The
// Python file contains three backticks, so its fence needs four.
test.each([
  ['notes.MD', '# Hi', '# Hi'],
  ['lamp.py', '# Hi\n```', '````\n# Hi\n```\n````'],
  ['tsconfig.json', '["src/*.ts", "test/*.ts"]', '```\n["src/*.ts", "test/*.ts"]\n```'],
  ['tides.csv', 'a*b,c*d', '```\na*b,c*d\n```'],
  ['robots.txt', 'Disallow: /*?sort=*', String.raw`Disallow: /\*?sort=\*`],
])('loads the library file %s as Markdown', async (path, contents, text) => {
  const reference = { source: 'library', file: { root: '/l', path } } as const
  const response = { kind: fileKind(path), text: contents, truncated: true }
  expect(await fetchWith(reference, { 'space.libraryText': response }).content).toMatchObject({
    text,
    isTruncated: true,
  })
})

// The name alone rules these out as text. The empty request list proves that the computer wasn't
// asked.
test.each(['dusk.png', 'charts.zip'])(
  'the library file %s is shown as a file, without loading any text',
  async path => {
    const file = { root: '/l', path }
    const { requests, content } = fetchWith({ source: 'library', file }, {})
    expect([await content, requests]).toEqual([{ drafts: [] }, []])
  },
)

// The kind in the response overrides the name, and neither the empty text nor the truncation flag
// may reach the result.
test('a library file that turns out to be binary is shown as a file', async () => {
  const reference = { source: 'library', file: { root: '/l', path: 'harbour.db7' } } as const
  const response = { kind: 'file', text: '', truncated: false }
  expect(await fetchWith(reference, { 'space.libraryText': response }).content).toEqual({ drafts: [] })
})

// Message bodies are trimmed, blank or missing ones are skipped, and the rest are joined by line
// breaks: " a ", "", none and "b" give "a\nb". If no body is left, or the input isn't an
// annotation object, the raw string becomes the body. A blank quote is left out.
test.each([
  ['{"quote":" x ","messages":[{"body":" a "},{"body":""},{},{"body":"b"}]}', { quote: 'x', body: 'a\nb' }],
  ['{"quote":"x","messages":[]}', { quote: 'x', body: '{"quote":"x","messages":[]}' }],
  ['{"text":"t"}', { body: 't' }],
  ['plain', { body: 'plain' }],
  ['null', { body: 'null' }],
  [createAnnotationJson(' ', ' note ', 'id', 0), { body: 'note' }],
])('parses the annotation %s', (thread, expected) => {
  expect(parseInlineAnnotation(thread)).toEqual(expected)
})
