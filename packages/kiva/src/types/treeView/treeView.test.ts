/*
 * Checks tree views from text to SVG: the parsed hierarchy, errors with their line numbers, the
 * choice of icons, guide lines, highlighting and wrapping. Small helpers reduce models and
 * drawings to short strings, so that most cases are rows of a table. The last test feeds generated
 * text through the parser and the renderer.
 */
import { describe, expect, it } from 'vitest'
import { parse } from '../../index.ts'
import { seeds } from '../../testing/random.ts'
import { errorOf, randomText, renderDiagram, svgFaults } from '../../testing/renderDiagram.ts'
import type { TreeViewModel, TreeViewNode } from './treeViewModel.ts'

const modelOf = (text: string) => parse(text) as unknown as TreeViewModel
/**
 * Writes a node as its name, a slash for a folder, and its children in parentheses. A folder named
 * "/" keeps its name in the model and therefore appears as "//".
 */
const describeNode = ({ name, nodeType, children }: TreeViewNode): string =>
  name +
  (nodeType === 'directory' ? '/' : '') +
  (children.length > 0 ? `(${children.map(describeNode).join(' ')})` : '')
/**
 * Adds the keyword as the first line and leaves out the root, so several top entries are separated
 * by spaces.
 */
const treeOf = (text: string) => modelOf(`treeView-beta\n${text}`).root.children.map(describeNode).join(' ')

describe('parsing a tree of files', () => {
  // In the second case, the indentations are 0, 6, 3 and 4. The entry at 3 closes the one at 6 but
  // not the one at 0, so `c` becomes a sibling of `b`, and `d` goes into `c`.
  it.each([
    ['src/\n    main.c\nREADME', 'src/(main.c) README'],
    ['a\n      b\n   c\n    d', 'a(b c(d))'],
    ['\n  \na\n\n    \n  b  \n\n', 'a(b)'],
    [
      'a b.txt  \n"title x"\ntitles\ntreeView-beta\n50%% off',
      'a b.txt title x titles treeView-beta 50%% off',
    ],
    ['.\n├── src/\n│   └── main.c\n│\n└── b', '.(src/(main.c) b)'],
    ['├─ src\n│ └─ main.c\n└─ b', 'src(main.c) b'],
    ['.\n┣━━ src\n┃\t┗━━ main.c', '.(src(main.c))'],
    ['/\n  etc/', '//(etc/)'],
    ['  .\n  ├── src/\n  │   └── main.c\n  └── b/\n      └── c', '.(src/(main.c) b/(c))'],
    ['\t.\n├── src/\n└── b/\n    └── c', '.(src/ b/(c))'],
    ['.\n├──\u00a0src\n│\u00a0\u00a0 └──\u00a0a', '.(src(a))'],
  ])('%j results in %j', (text, tree) => {
    expect(treeOf(text)).toBe(tree)
  })

  // The count is 2 because the root is included. Spaces are collapsed in the title but kept within
  // the description, which also keeps its closing "##".
  it('supports a title, and annotations after names', () => {
    const model = modelOf(
      'treeView-beta  \n  title  My   files\naccDescr {\n All of\n   them\n}\na :::hot  icon(x:y) ## the   last ##',
    )
    expect(model).toMatchObject({ title: 'My files', accDescr: 'All of\nthem', count: 2 })
    expect(model.root.children[0]).toMatchObject({
      name: 'a',
      cssClass: 'hot',
      icon: 'x:y',
      description: 'the   last ##',
    })
  })

  it.each([
    ['.\n├── a\n└── ', 4, 'Line 4: Empty node — expected a filename'],
    ['.\n├── a\n  b', 4, 'Line 4: Unexpected indentation without box-drawing characters.'],
    ['.\n│\n├── a\n│   └── "b', 5, 'Lexical error on line 5. Unrecognized text.\n│   └── "b\n--------^'],
    ['  .\n  ├── a\n    b', 4, 'Line 4: Unexpected indentation without box-drawing characters.'],
    ['  "a\n  └── b', 2, 'Lexical error on line 2. Unrecognized text.\n  "a\n--^'],
    ['a\ntitle b', 3, 'Expecting a name but found `title b`.'],
    ['.\n├── a\n│\n└── title b', 5, 'line 5:\n└── title b\n'],
  ])('fails for %j with an error in line %i of the original text', (text, line, message) => {
    const error = errorOf(`treeView-beta\n${text}`)
    expect([error?.code, error?.type, error?.line]).toEqual(['syntax', 'treeView', line])
    expect(error?.message).toContain(message)
    // Three lines of front matter must move the reported line by exactly 3.
    expect(errorOf(`---\ntitle: T\n---\ntreeView-beta\n${text}`)?.line).toBe(line + 3)
  })
})

describe('the drawing of a tree of files', () => {
  // Reads the icons in drawing order and shortens the built-in pack to "~".
  const iconsOf = (text: string, treeView: object) =>
    [
      ...renderDiagram(`treeView-beta\n${text}`, { config: { treeView } }).svg.matchAll(
        /data-icon="([^"]*)"/g,
      ),
    ].map(([, icon]) => icon!.replace('vurezad-treeview:', '~'))

  // An empty `icon()` behaves like no annotation: it shows nothing by default, and the usual file
  // icon with `showIcons`. The names with "constructor" make sure that properties inherited by
  // every object aren't taken for configured icons.
  it.each([
    ['a/\nb', {}, []],
    ['a/\nb icon(folder)\nc icon()\nd icon(disk)', {}, ['~folder', '~disk']],
    ['a/\nb icon(folder)\nc icon()\nd icon(disk)', { defaultIconPack: 'p' }, ['~folder', 'p:disk']],
    ['a/\nb\nc icon()\n.gitignore', { showIcons: true }, ['~folder', '~file', '~file']],
    [
      'A.MD\nb.md\nMakefile\nc.txt',
      { showIcons: true, extensionIcons: { '.md': 'm', txt: 'none' }, filenameIcons: { Makefile: 'x:y' } },
      ['~m', '~m', 'x:y'],
    ],
    ['constructor\na.constructor', { showIcons: true, filenameIcons: {} }, ['~file', '~file']],
  ])('%j with the configuration %j has the icons %j', (text, config, icons) => {
    expect(iconsOf(text, config)).toEqual(icons)
  })

  it('has lines from a folder to its entries', () => {
    const { svg, height } = renderDiagram('treeView-beta\na/\n b\n c')
    expect(svg).toContain('d="M15,34V74Q15,78 19,78H23M15,50H23"')
    expect(height).toBe(3 * 28 + 16)
    // These two settings must leave the drawing exactly as it is without any configuration.
    const config = { treeView: { paddingX: 150, lineThickness: 0.1 } }
    expect(renderDiagram('treeView-beta\na/\n b\n c', { config }).svg).toBe(svg)
  })

  it('highlights a row, and is wider in that case', () => {
    const plain = renderDiagram('treeView-beta\na\nb')
    const marked = renderDiagram('treeView-beta\na :::highlight\nb')
    // The highlight margin of 4 is added on both sides.
    expect(marked.width).toBe(plain.width + 8)
    expect(marked.svg).toContain('class="kiva-tree-highlight"')
  })

  it('wraps names if there is little space, with descriptions below them', () => {
    const text = 'treeView-beta\nfolder/\n    a file with a long name.txt ## and what it is for'
    const narrow = renderDiagram(text, { maxWidth: 160 })
    expect(narrow.width).toBeLessThanOrEqual(160)
    expect(narrow.height).toBeGreaterThan(renderDiagram(text).height)
  })

  it('is faultless for any text that can be parsed', () => {
    const pieces = ['a', '/', '\n', ' ', '\n  b', '├── ', '│', '└', ' :::x', ' icon(', ')', ' ## ', '"', '\t']
    for (const seed of seeds(300)) {
      const text = randomText(seed, 'treeView-beta\nr\n', pieces)
      // Text that can't be parsed is skipped. The second argument of `expect` shows the generated
      // text when a case fails.
      if (!errorOf(text)) expect(svgFaults(renderDiagram(text, { maxWidth: 50 }).svg), text).toEqual([])
    }
  })
})
