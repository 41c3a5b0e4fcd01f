/*
 * Checks the document readers on three levels. Sample files go through `extractDocumentContent`,
 * and so through the zip archive and the choice of a reader by extension. Small XML parts written
 * in the tests go straight to a single reader through `archiveOf`, which isolates one rule of the
 * format. The last tests feed broken or huge input to the XML parser and the worker thread, where
 * the result matters less than that it comes soon.
 */
import { cpuTime } from 'kiva/testing/cpuTime'
import { expect, test } from 'vitest'
import { readSampleDocument, type SampleDocumentName } from '../samples/documents.ts'
import { extractDocumentContent } from './extractDocumentContent.ts'
import { readOfficePartRelationships } from './office.ts'
import { readDocumentInWorker } from './readDocumentInWorker.ts'
import { readPresentationSlides } from './slides.ts'
import { readWordDocument } from './word.ts'
import { readWorkbook } from './workbook.ts'
import { parseXml } from './xml.ts'

/**
 * The round trip through JSON leaves plain data without undefined properties. It also changes the
 * static type from `object` to `any`, so the tests can pick out `blocks`, `sheets` and `slides`
 * without casts.
 */
const readSample = (name: SampleDocumentName) =>
  JSON.parse(JSON.stringify(extractDocumentContent(name, readSampleDocument(name))))

test('a Word file is read with its headings, lists and tables', () => {
  const { kind, title, blocks } = readSample('handbook.docx')
  expect([kind, title]).toEqual(['word', "The keeper's handbook"])
  // Other blocks may stand between these, and their order isn't checked. The last item makes sure
  // that text outside ASCII survives the way through zip and XML.
  expect(blocks).toEqual(
    expect.arrayContaining([
      { type: 'heading', text: 'Lighting the lamp', level: 1 },
      { type: 'list-item', text: 'Turn the brass switch to the right.', level: 0 },
      { type: 'paragraph', text: 'Never leave the gallery while the lens is not turning.' },
      { type: 'heading', text: 'Signals', level: 2 },
      { type: 'list-item', text: '雾天鸣笛，每分钟两次。', level: 0 },
    ]),
  )
  const table = blocks.find((block: { type: string }) => block.type === 'table')
  // Word tables have no separate headers, so the header row would be `rows[0]` and this is the
  // third row of the table.
  expect(table.rows[2]).toEqual(['Fog', 'Two flashes in ten seconds', 'Twice a minute'])
})

test('a workbook is read with dates, totals and booleans, and with no more rows than phones can show', () => {
  const [lamp, ships] = readSample('lamp-hours.xlsx').sheets
  expect(lamp.headers).toEqual(['Month', 'Nights', 'Hours lit', 'Oil (l)', 'Checked'])
  // Each cell arrives as text, whatever its type in the file: dates in ISO order, booleans in
  // capitals.
  expect(lamp.rows[0]).toEqual(['2025-01-01', '31', '434', '134.5', 'TRUE'])
  expect(lamp.rows.at(-1)).toEqual(['Total', '365', '4158', '1289', ''])
  // The rows are cut at `MAX_SHEET_ROWS`, but `totalRows` still counts all 620, so a reader can
  // tell that 120 are missing.
  expect([ships.name, ships.rows.length, ships.totalRows]).toEqual(['Ships', 500, 620])
  expect(ships.rows[0]).toEqual(['Nordstern 1', 'West', '2025-01-01 13:30'])
})

test('a presentation is read with its bullet points and notes', () => {
  // `toMatchObject` ignores further properties of a slide, but the array must have exactly three
  // slides.
  expect(readSample('new-lens.pptx').slides).toMatchObject([
    { title: 'A new lens', body: 'What it costs, and what it saves' },
    {
      index: 2,
      title: 'Why now',
      bullets: expect.arrayContaining(['Spare parts end this winter']),
      notes: 'Have the measurements of last autumn at hand.',
    },
    { title: '下一步', bullets: ['三月订购透镜', '五月安装'] },
  ])
})

/**
 * Stands in for an opened zip archive. A part that isn't listed gives null, which the readers
 * accept for optional parts such as styles and relationships, so a test lists only the parts it
 * needs.
 */
const archiveOf = (parts: Record<string, string>) => (name: string) =>
  parts[name] === undefined ? null : Buffer.from(parts[name])

test('the text of a text box is read once, although the file contains a copy for older programs', () => {
  // Both copies contain the same word. If `readText` didn't skip `mc:Fallback`, the paragraph
  // would read "FogFog".
  const box = (name: string) =>
    `<mc:${name}><w:txbxContent><w:p><w:r><w:t>Fog</w:t></w:r></w:p></w:txbxContent></mc:${name}>`
  const paragraph = `<w:p><w:r><mc:AlternateContent>${box('Choice')}${box('Fallback')}</mc:AlternateContent></w:r></w:p>`
  const parts = { 'word/document.xml': `<w:document><w:body>${paragraph}</w:body></w:document>` }
  expect(readWordDocument(archiveOf(parts)).blocks).toEqual([{ type: 'paragraph', text: 'Fog' }])
})

test('a line break on a slide separates two words', () => {
  // The break is a sibling of the two runs, not text inside them. Without the space that `a:br`
  // becomes, the title would be "Newlens".
  const text = '<a:p><a:r><a:t>New</a:t></a:r><a:br/><a:r><a:t>lens</a:t></a:r></a:p>'
  // Only the last segment of the type counts, so "a/slide" is enough. The target is relative to
  // the folder of the presentation, which makes it `ppt/slide.xml`.
  const rels = '<Relationships><Relationship Id="1" Type="a/slide" Target="slide.xml"/></Relationships>'
  const parts = {
    'ppt/presentation.xml': '<p:presentation><p:sldIdLst><p:sldId r:id="1"/></p:sldIdLst></p:presentation>',
    'ppt/_rels/presentation.xml.rels': rels,
    'ppt/slide.xml': `<p:sld><p:sp><p:txBody>${text}</p:txBody></p:sp></p:sld>`,
  }
  expect(readPresentationSlides(archiveOf(parts)).slides).toMatchObject([{ title: 'New lens' }])
})

test.each(['[h]:mm', '[h]:mm:ss', '[HH]:mm'])(
  '37.5 hours with the format %s are read as a duration',
  code => {
    // The style points to format 164, whose code is looked up in `numFmts`. The cell selects the
    // style by its position in `cellXfs`, here 0.
    const rels = '<Relationships><Relationship Id="1" Type="a/sheet" Target="sheet.xml"/></Relationships>'
    const styles = `<numFmts><numFmt numFmtId="164" formatCode="${code}"/></numFmts><cellXfs><xf numFmtId="164"/></cellXfs>`
    const parts = {
      'xl/workbook.xml': '<workbook><sheets><sheet name="Nights" r:id="1"/></sheets></workbook>',
      'xl/_rels/workbook.xml.rels': rels,
      'xl/styles.xml': `<styleSheet>${styles}</styleSheet>`,
      'xl/sheet.xml':
        '<worksheet><sheetData><row><c t="str"><v>Hours</v></c></row><row><c s="0"><v>1.5625</v></c></row></sheetData></worksheet>',
    }
    // Workbooks store durations in days: 1.5625 days are 135,000 seconds or 2250 minutes, which
    // gives 37 hours and 30 minutes. Read as a time of day, the whole day would be lost and the
    // result would be 13:30.
    expect(readWorkbook(archiveOf(parts)).sheets[0]?.rows).toEqual([['37:30']])
  },
)

test('a file is refused if only its name looks like a document', () => {
  // The first name has a reader, which fails on the two bytes. The second has an extension without
  // a reader, so its content is never looked at. Both messages start alike.
  expect(() => extractDocumentContent('a.docx', Buffer.from('PK'))).toThrow("a.docx can't be read")
  expect(() => extractDocumentContent('a.doc', Buffer.from(''))).toThrow("a.doc can't be read")
})

test('relationships may name other parts by absolute path', () => {
  const rels =
    '<Relationships><Relationship Id="1" Type="a/sheet" Target="/xl/worksheets/sheet1.xml"/></Relationships>'
  // The leading slash makes the target start at the root of the archive instead of at `xl`, so the
  // folder must not appear twice. Part names have no leading slash.
  expect(readOfficePartRelationships(() => Buffer.from(rels), 'xl/workbook.xml')).toEqual([
    { id: '1', type: 'sheet', part: 'xl/worksheets/sheet1.xml' },
  ])
})

test.each(['<!', '<![CDATA[', '<!--', '</', '<a b="', "<a b='", '<a ', '<a>', '<'])(
  'damaged XML full of %s is rejected quickly',
  piece => {
    // Each piece opens something that is never closed. A parser that searched the rest of the text
    // again for each of the 500,000 pieces would need quadratic time.
    const parse = () => parseXml(piece.repeat(500_000))
    expect(cpuTime(() => expect(parse).toThrow(/damaged|too large/))).toBeLessThan(2000)
  },
)

test('a document is read in a worker thread, which is terminated if it takes too long', async () => {
  const document = await readDocumentInWorker('a.csv', Buffer.from('a,b\n1,2'))
  expect(document).toMatchObject({ headers: ['a', 'b'], totalRows: 1 })
  await expect(readDocumentInWorker('a.docx', Buffer.from('PK'))).rejects.toThrow("a.docx can't be read")
  // These are 60 MB of short rows, far more than can be parsed in 300 ms. Reaching the memory
  // limit first would give the same message.
  const long = Buffer.from('a,\n'.repeat(20_000_000))
  await expect(readDocumentInWorker('long.csv', long, 300)).rejects.toThrow('long.csv is too large')
})
