/*
 * Checks git graphs at two levels. The parser tests compare the model of a short text, or the last
 * line of the error that it causes. The drawing tests render a whole diagram and search its SVG
 * with regular expressions, so they depend on the exact order and form of the attributes. The
 * final test combines random statements, and accepts either an error or an SVG without faults.
 * Each test builds its own model, so their order doesn't matter.
 */
import { describe, expect, it } from 'vitest'
import { seeds } from '../../testing/random.ts'
import { errorOf, randomText, renderDiagram, svgFaults } from '../../testing/renderDiagram.ts'
import { CommitType } from './gitRepository.ts'
import { parseGitGraph } from './parseGitGraph.ts'

/**
 * Adds the header and a final line break, so the tests contain only statements. The settings go
 * under the `gitGraph` key of the configuration.
 */
const modelOf = (text: string, gitGraph = {}, title?: string) =>
  parseGitGraph(`gitGraph\n${text}\n`, { gitGraph }, title)
/**
 * The map keeps the order of creation, so tests can refer to commits by index.
 */
const commitsOf = (text: string) => [...modelOf(text).commits.values()]

describe('the parser', () => {
  it('generates ids for commits without an id', () => {
    // The part before the hyphen is the commit's index. The rest is the first 7 hex digits of
    // index + 1 times the multiplier, cut to 32 bits: for index 1, the product 0x13c6ef362 becomes
    // 3c6ef362, and then 3c6ef36.
    expect(commitsOf('commit\n'.repeat(6)).map(({ id }) => id)).toEqual([
      ...['0-9e3779b', '1-3c6ef36', '2-daa66d1', '3-78dde6c', '4-1715607', '5-b54cda2'],
    ])
    // The id that would be generated next already exists, so a different one is generated.
    expect(commitsOf('commit id: "1-3c6ef36"\ncommit')[1]!.id).toMatch(/^1-(?!3c6ef36)[\da-f]{7}$/)
  })

  it('applies branches, merges and cherry-picks', () => {
    const model = modelOf(
      'commit id: "a"\nbranch dev\ncommit id: "b" "why" tag: "t" tag: "u" type: REVERSE\nswitch main\n' +
        'merge dev id: "m" type: HIGHLIGHT\nbranch "x y"\ncommit\ncherry-pick id: "m" parent: "a"\ncherry-pick id: "b"',
    )
    // Generated ids are left out here. The merge lists main's commit before the merged one.
    // Picking a merge requires a parent, which then appears in the default tag, while picking "b"
    // needs none and doesn't copy the tags "t" and "u".
    expect([...model.commits.values()]).toMatchObject([
      { id: 'a', parents: [], branch: 'main', message: '' },
      { id: 'b', parents: ['a'], branch: 'dev', tags: ['t', 'u'], type: CommitType.REVERSE, message: 'why' },
      {
        id: 'm',
        parents: ['a', 'b'],
        type: CommitType.MERGE,
        customType: CommitType.HIGHLIGHT,
        customId: true,
      },
      { seq: 3, parents: ['m'], branch: 'x y' },
      { type: CommitType.CHERRY_PICK, tags: ['cherry-pick:m|parent:a'] },
      { message: 'cherry-picked why into x y', tags: ['cherry-pick:b'] },
    ])
  })

  it('keeps all commits with the same id, and cherry-picks the last one', () => {
    const model = modelOf(
      'commit id: "x"\nbranch dev\ncommit id: "x"\ncheckout main\nmerge dev id: "m"\ncherry-pick id: "x"',
    )
    const commits = [...model.commits.values()]
    // The second "x" gets a generated id, so it is read from the model instead of being written
    // out.
    const repeatedId = commits[1]!.id
    // The pick must find the "x" on dev. The first "x" is on main, the current branch, so choosing
    // that one would throw an error.
    expect(commits).toMatchObject([
      { id: 'x', label: 'x', parents: [], branch: 'main' },
      { label: 'x', parents: ['x'], branch: 'dev' },
      { id: 'm', parents: ['x', repeatedId], branch: 'main' },
      { parents: ['m', repeatedId], tags: ['cherry-pick:x'] },
    ])
    // A repeated id in a commit only causes a warning. In a merge, it is an error.
    expect(model.warnings).toEqual(['Commit ID x already exists'])
  })

  it('sorts branches by the order in the text', () => {
    // Without an order, b gets 0, so the three branches sort as b, c, a although a is created
    // first.
    const text = 'branch a order: 2\nbranch b\nbranch c order: 1'
    expect(modelOf(text).lanes).toEqual(['main', 'b', 'c', 'a'])
    expect(modelOf(text, { mainBranchName: 'trunk', mainBranchOrder: 5 }).lanes).toEqual([
      'b',
      'c',
      'a',
      'trunk',
    ])
  })

  it('reads the direction and the titles', () => {
    // A statement may follow the colon on the header line.
    const text = 'gitGraph TB: commit\naccDescr {\n  one\n  two\n}\n'
    expect(parseGitGraph(text, {}, 'Front')).toMatchObject({
      direction: 'TB',
      title: 'Front',
      accDescr: 'one\ntwo',
    })
    // A branch name that begins with "title" must not be read as a title. The two spaces in the
    // title become one.
    expect(modelOf('branch titles\ntitle Own  one')).toMatchObject({
      currentBranch: 'titles',
      title: 'Own one',
    })
  })

  const twoBranches = 'commit id: "a"\nbranch dev\n'
  // The text directly follows `gitGraph`, so each row starts with its own space or line break. A
  // string only has to occur in the message, while the regular expressions also anchor its start
  // or end. In the row that merges main into dev, dev still points to "a", which was created on
  // main. This triggers the "into itself" error although the branches differ.
  it.each([
    [' TB', 'Expecting a statement, a title, or a line break but found `TB`.'],
    ['\ncommit type: highlight', 'Expecting NORMAL, REVERSE, or HIGHLIGHT but found `highlight`.'],
    ['\nbranch 10', 'Expecting a branch name but found `10`.'],
    ['\ncommit id: a', "Expecting token of type 'STRING' but found `a`."],
    ['\ncommit commit', 'Expecting a line break or the end of input but found `commit`.'],
    ['\nbranch main', /^Trying to create an existing branch\. .*"checkout main"\)$/],
    ['\ncheckout dev', /^Trying to checkout branch which is not yet created\. .*"branch dev"\)$/],
    [
      `\n${twoBranches}checkout main\ncommit\ncheckout dev\nmerge main`,
      "Cannot merge branch 'main' into itself.",
    ],
    [`\n${twoBranches}merge dev`, 'Incorrect usage of "merge". Cannot merge a branch to itself'],
    [
      '\nbranch dev\ncommit\ncheckout main\nmerge dev',
      'Incorrect usage of "merge". Current branch (main)has no commits',
    ],
    ['\ncommit\nmerge dev', 'Incorrect usage of "merge". Branch to be merged (dev) does not exist'],
    [
      '\nbranch dev\ncommit\nmerge main',
      'Incorrect usage of "merge". Branch to be merged (main) has no commits',
    ],
    [`\n${twoBranches}checkout main\nmerge dev`, 'Incorrect usage of "merge". Both branches have same head'],
    [
      `\n${twoBranches}commit\ncheckout main\nmerge dev id: "a"`,
      /Commit with id:a already exists, use different custom id$/,
    ],
    ['\ncommit\ncherry-pick id: "x"', /Source commit id should exist and provided$/],
    [`\n${twoBranches}commit\ncherry-pick id: "a" parent: "x"`, /^Invalid operation/],
    [
      `\n${twoBranches}commit\ncheckout main\nmerge dev id: "m"\nbranch x\ncherry-pick id: "m"`,
      /an immediate parent commit must be specified\.$/,
    ],
    ['\ncommit id: "a"\ncherry-pick id: "a"', /Source commit is already on current branch$/],
    [
      '\nbranch dev\ncommit id: "a"\ncheckout main\ncherry-pick id: "a"',
      /Current branch \(main\)has no commits$/,
    ],
  ])('parsing %j reports: %s', (text, problem) =>
    expect(errorOf(`gitGraph${text}`)?.message.split('\n').at(-1)).toMatch(problem),
  )
})

describe('the drawing', () => {
  const configDirective = (values: object) => `%%{init: ${JSON.stringify({ gitGraph: values })}}%%\n`
  // Finds only circles with a radius of 7 and coordinates without a minus sign, in the order in
  // which the SVG contains them.
  const dotPositions = (text: string) =>
    Array.from(text.matchAll(/<circle cx="([\d.]+)" cy="([\d.]+)" r="7"/g), ([, x, y]) => [
      Number(x),
      Number(y),
    ])

  it('places commits one after another, or by their distance from a common ancestor', () => {
    const text = 'gitGraph\ncommit\nbranch a\ncommit\ncheckout main\nbranch b\ncommit'
    // Both later commits have the first one as their parent. They normally take consecutive
    // places, but with `parallelCommits` both are one step of 44 away from it.
    expect(dotPositions(renderDiagram(text).svg).map(([x]) => x)).toEqual([0, 44, 88])
    expect(
      dotPositions(renderDiagram(configDirective({ parallelCommits: true }) + text).svg).map(([x]) => x),
    ).toEqual([0, 44, 44])
  })

  it('draws all commits with the same id, and connects each with its own parent', () => {
    const text = 'gitGraph\ncommit id: "x"\nbranch dev\ncommit\ncheckout main\ncommit id: "x"'
    const { svg } = renderDiagram(text)
    // Of the three commits, only the first has no parent, which leaves two edges. If the second
    // "x" replaced the first, an edge and a label would be missing.
    expect(svg.match(/class="kiva-edge"/g)).toHaveLength(2)
    expect(svg.match(/>x</g)).toHaveLength(2)
  })

  it('draws each line in the color of its branch', () => {
    const { svg } = renderDiagram(
      'gitGraph\ncommit id: "a"\nbranch dev\ncommit\ncheckout main\nmerge dev\ncheckout dev\ncommit id: "c"\ncheckout main\ncherry-pick id: "c"',
    )
    // Captures the additional classes, the first digit of the color's number, and whether the line
    // is dashed.
    const edges = Array.from(
      svg.matchAll(/class="kiva-edge([^"]*)"[^>]* stroke="var\(--kiva-series-(\d)[^"]*"( stroke-d)?/g),
      match => match.slice(1).map(part => part ?? ''),
    )
    // Main has color 1 and dev has color 2. The lines between two lanes come first, then those
    // within a lane. A merge line has the color of the merged branch, but a cherry-pick line has
    // that of the branch that receives the commit.
    expect(edges).toEqual([
      ...[
        ['', '2', ''],
        [' kiva-edge-merge', '2', ''],
        [' kiva-edge-cherry-pick', '1', ' stroke-d'],
      ],
      ...[
        ['', '1', ''],
        ['', '2', ''],
        ['', '1', ''],
      ],
    ])
  })

  it('changes its direction if it is too wide', () => {
    const text = `gitGraph\n${'commit\n'.repeat(20)}`
    const fullWidth = renderDiagram(text).width
    expect(renderDiagram(text, { maxWidth: 400 }).width).toBeLessThan(200)
    // At 44 per commit, the dots alone span 19 * 44 = 836. So a limit of 700 is exceeded too, but
    // not by enough to change the direction.
    for (const options of [{ maxWidth: 700 }, { maxWidth: 400, autoDirection: false }])
      expect(renderDiagram(text, options).width).toBe(fullWidth)
  })

  it('is only as large as its content', () => {
    expect(renderDiagram(`${configDirective({ showBranches: false })}gitGraph`)).toMatchObject({
      width: 16,
      height: 16,
    })
    // Markup in an id is shown as plain text, so it must be escaped in the SVG.
    expect(renderDiagram('gitGraph\ncommit id: "<b>x</b>"').svg).toContain('&lt;b&gt;x&lt;/b&gt;')
  })
})

it('any text is either rejected or drawn without faults', () => {
  // Some pieces lack a line break or are invalid on their own, so that statements also get joined
  // in unexpected ways.
  const pieces = [
    ...[
      'commit\n',
      'commit id: "a"\n',
      'commit "b" tag: "c" tag: ""\n',
      'branch x order: 3\n',
      'branch "y z"\n',
      'checkout main\n',
    ],
    ...[
      'checkout x\n',
      'merge x\n',
      'merge main type: REVERSE\n',
      'cherry-pick id: "a"\n',
      'commit id: "x" ',
      'type: HIGHLIGHT\n',
      '\n',
      ':',
    ],
  ]
  let drawnCount = 0
  for (const seed of seeds(400)) {
    const text = randomText(seed, 'gitGraph\ncommit id: "a"\nbranch x\ncommit\n', pieces, 5)
    if (errorOf(text)) continue
    drawnCount++
    // The narrow limit also exercises drawings that may change their direction.
    for (const maxWidth of [undefined, 100])
      expect(svgFaults(renderDiagram(text, { maxWidth }).svg), text).toEqual([])
  }
  // Rejected texts are skipped, so without this check the test would pass even if nothing was ever
  // drawn.
  expect(drawnCount).toBeGreaterThan(10)
})
