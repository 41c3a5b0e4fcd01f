import { describe, expect, it, onTestFinished, vi } from 'vitest'
import { withIconResolver, withMathRenderer } from '../drawing/renderContext.ts'
import { BOLD_BIT } from '../drawing/styleBits.ts'
import { fallbackMeasurer as measurer } from '../drawing/widths.ts'
import { randomFrom, seeds } from '../testing/random.ts'
import { createPerLetterMeasurer } from './createPerLetterMeasurer.ts'
import { createTextMeasurer, forgetTextWidths } from './createTextMeasurer.ts'
import { fitTextToWidth, layoutWrappedLabel, rewrapLabel, wrapTextByChars } from './fitTextToWidth.ts'
import { dedentText, layoutLabel, sliceLabelLine } from './layoutLabel.ts'
import { writeLabelText, writeTextBlock } from './writeLabel.ts'

const label = (text: string, { markdown = false, width = 4000, style = 0 } = {}) =>
  layoutLabel(text, markdown, measurer, 16, width, style)
const runsOf = (...args: Parameters<typeof label>) =>
  label(...args).lines.map(line => line.map(({ text, style, icon }) => [icon ?? text, style]))
const textsOf = (block: ReturnType<typeof label>) =>
  block.lines.map(line => line.map(({ text }) => text).join(''))

describe('markup', () => {
  it.each([
    [
      '**x** and *y*',
      true,
      [
        ['x', 1],
        [' and ', 0],
        ['y', 2],
      ],
    ],
    ['snake_case_name', true, [['snake_case_name', 0]]],
    ['会员_2027_新.xlsx', true, [['会员_2027_新.xlsx', 0]]],
    ['2 * 3 * 4', true, [['2 * 3 * 4', 0]]],
    ['*.ts and *.js', true, [['*.ts and *.js', 0]]],
    ['f(*args, **kwargs)', true, [['f(*args, **kwargs)', 0]]],
    ['src/**/*.ts', true, [['src/**/*.ts', 0]]],
    ['*a **b*', true, [['a **b', 2]]],
    ['_id of user_id', true, [['_id of user_id', 0]]],
    [
      '_重点_是',
      true,
      [
        ['重点', 2],
        ['是', 0],
      ],
    ],
    [
      '这是__重点__和___要点___',
      true,
      [
        ['这是', 0],
        ['重点', 1],
        ['和', 0],
        ['要点', 3],
      ],
    ],
    ['***x***', true, [['x', 3]]],
    ['*x*', false, [['*x*', 0]]],
    [
      '<b>x</b>y',
      false,
      [
        ['x', 1],
        ['y', 0],
      ],
    ],
    [
      'H<sub>2</sub>O',
      false,
      [
        ['H', 0],
        ['2', 8],
        ['O', 0],
      ],
    ],
    ['<div>x</div>', false, [['x', 0]]],
    ['a <foo> b <3', false, [['a <foo> b <3', 0]]],
    ['<Header /> of <Code>', false, [['<Header /> of <Code>', 0]]],
    ['Promise<Data>', false, [['Promise<Data>', 0]]],
    ['Array<object> or Set<var>', false, [['Array<object> or Set<var>', 0]]],
    ['if (a[i]<b && c>d)', false, [['if (a[i]<b && c>d)', 0]]],
    [
      'a<b && c>d<b>!</b>',
      false,
      [
        ['a<b && c>d', 0],
        ['!', 1],
      ],
    ],
    ['R&amp;D #35;', false, [['R&D #35;', 0]]],
    ['fa:fa-car Go', false, [['Go', 0]]],
    ['fa:fa-car', false, [['car', 0]]],
  ])('parses %s', (text, markdown, runs) => expect(runsOf(text, { markdown })).toEqual([runs]))

  it('keeps the style of the complete label, and continues HTML styles on the next line', () => {
    expect(runsOf('<b>x</b>y', { style: 1 })).toEqual([[['xy', 1]]])
    expect(runsOf('<i>a<BR />b</i>\\nc')).toEqual([[['a', 2]], [['b', 2]], [['c', 0]]])
    expect(runsOf('a<b>b<br>c</b>')).toEqual([
      [
        ['a', 0],
        ['b', 1],
      ],
      [['c', 1]],
    ])
    expect(runsOf('a\\n<b>b')).toEqual([[['a', 0]], [['b', 1]]])
    expect(runsOf('C:\\New')).toEqual([[['C:\\New', 0]]])
  })

  it('shows icons that the caller provides', () => {
    withIconResolver(
      () => '<path/>',
      () => {
        expect(runsOf('fa:fa-car Go')).toEqual([
          [
            ['fa:fa-car', 0],
            [' Go', 0],
          ],
        ])
        expect(label('fab:fa-x').width).toBe(20)
      },
    )
  })

  it("shows formulas, or their source if they can't be typeset", () => {
    const formulaLabel = (width: number) =>
      withMathRenderer(
        () => ({ width, height: 30, svg: '<g/>' }),
        () => label('$$x$$'),
      )
    expect(formulaLabel(20)).toMatchObject({ width: 20, heights: [34], height: 34 })
    expect(textsOf(formulaLabel(0))).toEqual(['$$x$$'])
  })
})

describe('lines', () => {
  it('have a height that depends on their number', () => {
    expect(label('')).toMatchObject({ lines: [], size: 0 })
    expect(label('word')).toMatchObject({ lineHeight: 24, height: 24 })
    expect(label('a<br>b')).toMatchObject({ lineHeight: 21, height: 42 })
    expect(label('a<br><BR/>b').lines.map(line => line.length)).toEqual([1, 0, 1])
    expect(sliceLabelLine(label('a<br>b'), 1)).toMatchObject({ height: 21, width: expect.closeTo(8.896, 3) })
  })

  it.each([
    ['one two three', 60, ['one two', 'three']],
    ['中文标签，很长。', 64, ['中文标', '签，很', '长。']],
    ['说（好）', 32, ['说', '（好）']],
    ['extra\u00adordinary', 60, ['extra-', 'ordinary']],
    ['extra\u00adordinary', 200, ['extra\u00adordinary']],
    ['unbreakable', 10, ['unbreakable']],
  ])('are broken only at allowed positions: %s', (text, width, lines) =>
    expect(textsOf(label(text, { width }))).toEqual(lines),
  )

  it.each([
    [String.raw`app\node_modules`, [String.raw`app\node_modules`]],
    [
      String.raw`Open C:\Users\nina\notes\nThen wait\nnow`,
      [String.raw`Open C:\Users\nina\notes`, 'Then wait', 'now'],
    ],
    [String.raw`C:\nginx\conf`, [String.raw`C:\nginx\conf`]],
    [String.raw`C:\Program Files\nodejs`, [String.raw`C:\Program Files\nodejs`]],
    [String.raw`%APPDATA%\npm\nthen`, [String.raw`%APPDATA%\npm`, 'then']],
    [String.raw`src\utils\notify.ts\nnow`, [String.raw`src\utils\notify.ts`, 'now']],
    [String.raw`src\api\nauth.ts`, [String.raw`src\api`, 'auth.ts']],
    [String.raw`CORP\admin\nis locked`, [String.raw`CORP\admin`, 'is locked']],
    [String.raw`first\r\nend.html`, [String.raw`first\r`, 'end.html']],
    [String.raw`Option B:\nwait`, ['Option B:', 'wait']],
    [String.raw`C:\data\nthen restart`, [String.raw`C:\data`, 'then restart']],
    [String.raw`C:\app\config.json\nis`, [String.raw`C:\app\config.json`, 'is']],
  ])('end at "\\n", except in Windows paths: %s', (text, lines) => {
    expect(textsOf(label(text))).toEqual(lines)
    expect(textsOf(layoutWrappedLabel(text, measurer, 16, 60)).join('')).toBe(
      lines.join('').replaceAll(' ', ''),
    )
  })

  it('begin with a text, because SVG viewers ignore the position of an empty one', () => {
    expect(runsOf('<b>LongName</b> <i>next</i>', { width: 60 })).toEqual([[['LongName', 1]], [['next', 2]]])
    expect(runsOf('<b>LongName</b> <i></i>', { width: 60 })).toEqual([[['LongName', 1]]])
    expect(runsOf('a<br>&nbsp;&nbsp;<b>b</b> next', { width: 40 })).toEqual([
      [['a', 0]],
      [
        ['\u00a0\u00a0', 0],
        ['b', 1],
      ],
      [['next', 0]],
    ])
  })

  it.each([
    ['<b>Backend</b><hr/>Node.js', ['Backend', 'Node.js']],
    ['Checks:<ul><li>lint</li><li>types</li></ul>', ['Checks:', 'lint', 'types']],
    ['a<br><hr><br>b', ['a', '', 'b']],
    ['<table><tr><td>a</td><td>b</td></tr>\n<tr><td>c</td></tr></table>', ['a b', 'c']],
    ['Split <div>', ['Split <div>']],
  ])('begin at the HTML blocks of %j', (text, lines) => expect(textsOf(label(text))).toEqual(lines))

  it('lose the indentation that they share', () => {
    expect(dedentText('  a\n\n    b')).toBe('a\n\n  b')
  })
})

describe('fitting', () => {
  it('splits words only if necessary', () => {
    expect(textsOf(wrapTextByChars('ab cdefgh\n\nx', measurer, 16, 40))).toEqual([
      'ab',
      'cdefg',
      'h',
      '',
      'x',
    ])
    expect(wrapTextByChars('', measurer, 16, 40)).toMatchObject({ lines: [], height: 0 })
    expect(textsOf(layoutWrappedLabel('x'.repeat(40), measurer, 16, 80))).toEqual(
      Array(4).fill('x'.repeat(10)),
    )
    expect(textsOf(layoutWrappedLabel('<b>', measurer, 16, 80))).toEqual(['<b>'])
    expect(textsOf(layoutWrappedLabel(`${'x'.repeat(12)}\\n${'x'.repeat(9)}`, measurer, 16, 80))).toEqual([
      'x'.repeat(10),
      'xx',
      'x'.repeat(9),
    ])
    // "</br>" isn't a line break, so it is split like a word.
    expect(layoutWrappedLabel('</br>'.repeat(9), measurer, 16, 80).width).toBeLessThanOrEqual(80)
    const block = label('xxxxxxxxxx')
    expect(rewrapLabel(block, measurer, 100)).toBe(block)
    expect(textsOf(rewrapLabel(block, measurer, 40))).toEqual(['xxxxx', 'xxxxx'])
  })

  it('measures names letter by letter, except in scripts that join letters', () => {
    const measuredTexts: string[] = []
    const letters = createPerLetterMeasurer(
      {
        width(text, size, style) {
          measuredTexts.push(text)
          return measurer.width(text, size, style)
        },
      },
      16,
    )
    expect(letters.width('abba 灯', 8, 0)).toBeCloseTo(measurer.width('abba 灯', 8, 0))
    letters.width('灯a', 16, 0)
    letters.width('سلام', 16, 0)
    expect(measuredTexts).toEqual(['a', 'b', ' ', '灯', 'سلام'])
  })

  it('reduces the font size before it shortens the text', () => {
    const fitted = (width: number) => fitTextToWidth('x'.repeat(10), width, 16, 10, measurer)
    expect(fitted(100)).toMatchObject({ size: 16 })
    expect(fitted(60)).toMatchObject({ size: 12, width: 60 })
    expect(fitted(30)).toMatchObject({ size: 10, text: 'xxxx…' })
    expect(fitted(5)).toBeUndefined()
  })
})

describe('SVG output', () => {
  it.each([
    ['a<b', '<text fill="F" x="0" y="5.6" text-anchor="middle">a&lt;b</text>'],
    [
      '<b>x</b>',
      '<text fill="F" font-weight="var(--_w)" text-anchor="middle" xml:space="preserve"><tspan x="0" y="5.6">x</tspan></text>',
    ],
    [
      '<b>x</b>y',
      '<text fill="F" text-anchor="middle" xml:space="preserve"><tspan x="0" y="5.6" font-weight="var(--_w)">x</tspan><tspan>y</tspan></text>',
    ],
    [
      'a<br><br>b',
      '<text fill="F" text-anchor="middle" xml:space="preserve"><tspan x="0" y="-15.4">a</tspan><tspan x="0" y="5.6"> </tspan><tspan x="0" y="26.6">b</tspan></text>',
    ],
  ])('writes %s', (text, svg) => {
    const expected = text === 'a<b' ? label('a&lt;b') : label(text)
    expect(writeLabelText(expected, 0, 0, ' fill="F"')).toBe(svg)
  })

  it('aligns the lines of a text block to the left', () => {
    expect(writeTextBlock(label('a<br>b'), 4, 0, '')).toBe(
      '<text x="4" y="16.1" text-anchor="start" xml:space="preserve">a</text>' +
        '<text x="4" y="37.1" text-anchor="start" xml:space="preserve">b</text>',
    )
  })

  it('fills the area of a formula when it draws the halo of a label', () => {
    const svg = withMathRenderer(
      () => ({ width: 20, height: 10, svg: '<g/>' }),
      () => writeLabelText(label('$$x$$'), 0, 0, ' fill="none" stroke="#fff"'),
    )
    expect(svg).toContain('<rect x="-10" y="-5" width="20" height="10" rx="2" fill="#fff"/>')
  })
})

it('reuses the text measurer of a font family', () => {
  const before = createTextMeasurer('Inter')
  expect(createTextMeasurer('Inter')).toBe(before)
  expect(before.width('x', 16, 0)).toBe(8)
  forgetTextWidths()
})

it('measures each word of a font only once, and again after a web font has loaded', () => {
  const measuredTexts: string[] = []
  class Canvas {
    getContext() {
      return {
        font: '',
        measureText(text: string) {
          measuredTexts.push(`${this.font} ${text}`)
          return { width: 10 * text.length }
        },
      }
    }
  }
  const fonts = { size: 0, check: () => true }
  vi.stubGlobal('OffscreenCanvas', Canvas)
  vi.stubGlobal('fonts', fonts)
  onTestFinished(() => void vi.unstubAllGlobals())
  const canvas = createTextMeasurer('Lamp')
  expect(canvas.width('to be or not to be', 16, 0)).toBe(180)
  expect(canvas.width('be', 12, BOLD_BIT)).toBe(20)
  const expectedTexts = ['16px Lamp  ', '16px Lamp to', '16px Lamp be', '16px Lamp or', '16px Lamp not']
  expect(measuredTexts.splice(0)).toEqual([...expectedTexts, 'bold 12px Lamp be'])
  expect(canvas.width('灯塔的灯v2', 16, 0)).toBe(60)
  expect(measuredTexts.splice(0)).toEqual(['灯', '塔', '的', 'v2'].map(piece => `16px Lamp ${piece}`))
  fonts.size = 1
  canvas.width('to be', 16, 0)
  expect(measuredTexts).toHaveLength(3)
})

it('wraps several words at once in the same way as one by one', () => {
  for (const seed of seeds(200)) {
    const random = randomFrom(seed)
    const words = Array.from({ length: 30 }, () => 'iWmo'.charAt(random() * 4).repeat(1 + random() * 9))
    const maxWidth = 40 + random() * 300
    const lines: string[] = []
    for (const word of words) {
      const line = lines.at(-1)
      const fits =
        line !== undefined && measurer.width(`${line} `, 16, 0) + measurer.width(word, 16, 0) <= maxWidth
      if (fits) lines.push(`${lines.pop()} ${word}`)
      else lines.push(word)
    }
    const { lines: wrapped } = layoutLabel(words.join(' '), false, measurer, 16, maxWidth)
    expect(
      wrapped.map(runs => runs.map(({ text }) => text).join('')),
      `seed ${seed}`,
    ).toEqual(lines)
  }
})
