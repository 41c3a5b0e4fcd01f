/*
 * Compares short Markdown texts with the inline nodes that `parseInline` must return for them.
 * Small builders turn a shorthand into nodes and can be nested, so that an expected result reads
 * almost like its source. They run while the table is being filled, as the module loads, and
 * therefore must be defined above it. A single parameterized test then parses the first entry of a
 * row and compares the result with the rest of that row.
 */
import { expect, test } from 'vitest'
import type { MarkdownInline } from './markdownTree'
import { parseInline } from './parseInline'

/**
 * A string is short for a text node, and a finished node is taken as it is, so both can be mixed,
 * as in `strong('a ', em('b'), ' c')`.
 */
type NodeOrText = string | MarkdownInline

/**
 * Converts one level only, since the builders have already converted the children of nested nodes.
 * Neighboring strings aren't joined: `nodes(['a', 'b'])` gives two text nodes, so text that the
 * parser returns as one node must be written as one string.
 */
const nodes = (pieces: NodeOrText[]): MarkdownInline[] =>
  pieces.map(node => (typeof node === 'string' ? { type: 'text', text: node } : node))
/**
 * Without arguments it gives a node with empty `children`, as the row for `****` expects. The
 * nesting order counts: `***a***` is `strong(em('a'))`, not the reverse.
 */
const strong = (...children: NodeOrText[]): MarkdownInline => ({ type: 'strong', children: nodes(children) })
/**
 * Stands for `*b*` as well as `_d_`, because the node doesn't keep which mark was written.
 */
const em = (...children: NodeOrText[]): MarkdownInline => ({ type: 'em', children: nodes(children) })
/**
 * Needs two tildes on each side; the row with `~x~` expects plain text.
 */
const strike = (...children: NodeOrText[]): MarkdownInline => ({ type: 'strike', children: nodes(children) })
/**
 * Takes the address first, unlike Markdown: `[a *b*](c "t")` is `link('c', 'a ', em('b'))`, and
 * the title is dropped. The address is written in its decoded form, `c?d&e` for `c?d&amp;e`.
 */
const link = (href: string, ...children: NodeOrText[]): MarkdownInline => ({
  type: 'link',
  href,
  children: nodes(children),
})
/**
 * For an address that stands by itself in the text, where label and target must be equal. Escapes
 * and entities are resolved in both, so `Fog\_signal?a=1&amp;b=\~2` ends as `Fog_signal?a=1&b=~2`.
 * Within the label of another link, an address is expected as a bare string instead.
 */
const web = (address: string) => link(address, address)
/**
 * The content stays literal except for spaces at its ends: `&amp;` isn't decoded in code.
 */
const code = (text: string): MarkdownInline => ({ type: 'code', text })
/**
 * Holds the formula without its dollar signs, so the node doesn't tell `$` from `$$`. Backslashes
 * stay, even the one before the dollar sign in `\$10 \times 5`.
 */
const math = (tex: string): MarkdownInline => ({ type: 'math', tex })
/**
 * The description is a plain string rather than a list of nodes, so `![a [b]](d.png)` has `a [b]`.
 * For `![](a.png)` it is empty, not absent.
 */
const image = (src: string, alt: string): MarkdownInline => ({ type: 'image', src, alt })

const cases: [text: string, ...written: NodeOrText[]][] = [
  [''],
  ['plain, he said', 'plain, he said'],
  ['\\*a\\* \\$5 \\n', '*a* $5 \\n'],
  ['x<br>y<BR />z<b>', 'x\ny\nz<b>'],
  [
    'a &amp;&lt; &#8217;&#x4E2D; &nope; &amp;amp; `&amp;` [b](c?d&amp;e)',
    'a &< ’中 &nope; &amp; ',
    code('&amp;'),
    ' ',
    link('c?d&e', 'b'),
  ],

  ['**a *b* c** _d_ ~~e~~', strong('a ', em('b'), ' c'), ' ', em('d'), ' ', strike('e')],
  ['a_b_c __init__ (_x_)', 'a_b_c ', strong('init'), ' (', em('x'), ')'],
  ['值班_一月_新.csv，_重点_是__要点__。', '值班_一月_新.csv，', em('重点'), '是', strong('要点'), '。'],
  ['**a', '**a'],
  ['2 * 3 * 4 ~x~', '2 * 3 * 4 ~x~'],
  ['****', strong()],
  [String.raw`**5 \*** *a\* b* **c\\** d`, strong('5 *'), ' ', em('a* b'), ' ', strong('c\\'), ' d'],
  ['*a **b** c*', em('a ', strong('b'), ' c')],
  ['**a ** b**', strong('a ** b')],
  ['***a*** **b *c*** **d***', strong(em('a')), ' ', strong('b ', em('c')), ' ', strong('d'), '*'],

  ['**`src/**/*.ts`** ***`*.md`***', strong(code('src/**/*.ts')), ' ', strong(em(code('*.md')))],
  ['**``a`b`` *c `d`***', strong(code('a`b'), ' ', em('c ', code('d')))],
  ['**`**kwargs` is** *``a`*b``*', strong(code('**kwargs'), ' is'), ' ', em(code('a`*b'))],
  ['**a \\`b** `c`', strong('a `b'), ' ', code('c')],
  // The first backtick begins no code.
  ['**Ctrl+`** opens, **`code`** does not', strong('Ctrl+`'), ' opens, ', strong(code('code')), ' does not'],
  ['**Ctrl+`** opens, **Ctrl+`** closes', strong('Ctrl+`'), ' opens, ', strong('Ctrl+`'), ' closes'],
  ['按**Ctrl+`**打开**`a`**', '按', strong('Ctrl+`'), '打开', strong(code('a'))],
  ['**a ` b** and `c`', strong('a ` b'), ' and ', code('c')],
  // Asterisks of arguments are text.
  ['f(*args) or g(*args), *a*', 'f(*args) or g(*args), ', em('a')],
  ['f(a, *args, **kwargs) or g(**kwargs), **a**', 'f(a, *args, **kwargs) or g(**kwargs), ', strong('a')],
  ['COUNT(*), items[*].a and items[*].b', 'COUNT(*), items[*].a and items[*].b'],
  [
    '**Call f(**kwargs)** (**a)** (*b*, *c*)',
    strong('Call f(**kwargs)'),
    ' (',
    strong('a)'),
    ' (',
    em('b'),
    ', ',
    em('c'),
    ')',
  ],
  [
    'a) x, **b) y**, *c) z*, (**d) w**)',
    'a) x, ',
    strong('b) y'),
    ', ',
    em('c) z'),
    ', (',
    strong('d) w'),
    ')',
  ],
  ['(*p) or (*q), (*.md) or *a*', '(*p) or (*q), (*.md) or ', em('a')],
  [
    '**Options (**`--flag`**)** **Ports (**80)',
    strong('Options ('),
    code('--flag'),
    strong(')'),
    ' ',
    strong('Ports ('),
    '80)',
  ],

  ['`a` ``b`c`` ` d `', code('a'), ' ', code('b`c'), ' ', code('d')],
  ['``a`', '`', code('a')],
  ['`a', '`a'],

  ['$a$ $$b$$ $ c $', math('a'), ' ', math('b'), ' ', math('c')],
  ['$5 and $10', '$5 and $10'],
  ['$5, $A or US$9, `$b` and $c$', '$5, $A or US$9, ', code('$b'), ' and ', math('c')],
  [
    'H$_2$O x$^2$ 37$^\\circ$C n$\\ge$3',
    'H',
    math('_2'),
    'O x',
    math('^2'),
    ' 37',
    math('^\\circ'),
    'C n',
    math('\\ge'),
    '3',
  ],
  ['10$^{-3}$ M and $x+y$', '10', math('^{-3}'), ' M and ', math('x+y')],
  ['5$ and 10$, US$5 or $x$', '5$ and 10$, US$5 or ', math('x')],
  ['$ npm install\n$ npm test', '$ npm install\n$ npm test'],
  ['$ cat my_file\n$ cd my_project', '$ cat my_file\n$ cd my_project'],
  ['the $ sign, the $ prompt and $x$', 'the $ sign, the $ prompt and ', math('x')],
  ['这个 $ 符号和 $ 提示符', '这个 $ 符号和 $ 提示符'],
  ['3,50 $ statt 4,50 $, 5 Mio. $ auf 7 Mio. $', '3,50 $ statt 4,50 $, 5 Mio. $ auf 7 Mio. $'],
  ['10 $ et 20 $, 5 $ or $x$', '10 $ et 20 $, 5 $ or ', math('x')],
  ['10 $ à 20 $, 5 Mio. $ / 12 = 416.667 $', '10 $ à 20 $, 5 Mio. $ / 12 = 416.667 $'],
  ['20 $ (17 $ bei Jahreszahlung), 3 $ (x + 1) $', '20 $ (17 $ bei Jahreszahlung), 3 ', math('(x + 1)')],
  ['10 $ mtl. (8 $ p. a.) – 20 $ mtl. (17 $ p. a.)', '10 $ mtl. (8 $ p. a.) – 20 $ mtl. (17 $ p. a.)'],
  ['$ 500 c/u, $ 800 o $ 20 w/o tax, $ 25 with', '$ 500 c/u, $ 800 o $ 20 w/o tax, $ 25 with'],
  ['$ O(n log n) $ and $ AB $', math('O(n log n)'), ' and ', math('AB')],
  ['$ n log n $, $ x mod 2 $, $ ab + bc $', math('n log n'), ', ', math('x mod 2'), ', ', math('ab + bc')],
  ['Free: 0 $ – Pro: 10 $, 2 values $ a, b $', 'Free: 0 $ – Pro: 10 $, 2 values ', math('a, b')],
  ['$ 500 y $ 800 o $x$, $ 2 + 2 $', '$ 500 y $ 800 o ', math('x'), ', ', math('2 + 2')],
  ['3 $ x $, 5 $ \\times $ 3', '3 ', math('x'), ', 5 ', math('\\times'), ' 3'],
  ['in 2027 $ x = 5 $, 3 $ 2 + 2 $', 'in 2027 ', math('x = 5'), ', 3 ', math('2 + 2')],
  ['Step 3 $ x + 1 $, 2 $ f(x) / 2 $', 'Step 3 ', math('x + 1'), ', 2 ', math('f(x) / 2')],
  ['$ 2 \\times $ 3, 5 $ a day + 10 $', math('2 \\times'), ' 3, 5 $ a day + 10 $'],
  // Price levels and units
  ['**Joe** ($$), **Mia** ($$)', strong('Joe'), ' ($$), ', strong('Mia'), ' ($$)'],
  ['Revenue ($) and cost ($), ($$a$$)', 'Revenue ($) and cost ($), (', math('a'), ')'],
  ['$ (cheap), $$ (mid), $$$ (high)', '$ (cheap), $$ (mid), $$$ (high)'],
  ['PATH=$HOME/bin:$PATH or "$A" and "$B"', 'PATH=$HOME/bin:$PATH or "$A" and "$B"'],
  ['把“$HOME”改成“$PATH”，‘$A’改成‘$B’', '把“$HOME”改成“$PATH”，‘$A’改成‘$B’'],
  ['设置$HOME和$PATH，其中$n$个', '设置$HOME和$PATH，其中', math('n'), '个'],
  ['$\\$10 \\times 5$ is \\$50, $a$', math('\\$10 \\times 5'), ' is $50, ', math('a')],
  ['the $p-$value of OH$^-$ions', 'the ', math('p-'), 'value of OH', math('^-'), 'ions'],
  ["the $k$th, $f'$s", 'the ', math('k'), 'th, ', math("f'"), 's'],
  ['$  $ and $$', '$  $ and $$'],
  ['$a$$b$', math('a$$b')],

  ['![a b ]( <x/y.png> "t" )', image('x/y.png', 'a b')],
  ['![a](</My Shop/b (1).png>) ![](<c(1)>)', image('/My Shop/b (1).png', 'a'), ' ', image('c(1)', '')],
  ['![](a.png) !x ![a](b c)', image('a.png', ''), ' !x ![a](b c)'],
  ['[a *b*](c "t")', link('c', 'a ', em('b'))],
  ['[a](< b c > "t")[]()', link('b c', 'a'), '[]()'],
  ['[a](<b>c) [x](y z)', link('<b>c', 'a'), ' [x](y z)'],
  ['[a](app/(b)/c.ts:1) ([d](e))', link('app/(b)/c.ts:1', 'a'), ' (', link('e', 'd'), ')'],
  ['[a](/my shop/b (1).ts) ![](./c d.png)', link('/my shop/b (1).ts', 'a'), ' ', image('./c d.png', '')],
  // Pressing a link opens the link's own address, even if its text contains another one.
  [
    '[https://a.b/c](https://d.e/f) [x *<https://g.h>*](i) https://j.k',
    link('https://d.e/f', 'https://a.b/c'),
    ' ',
    link('i', 'x ', em('https://g.h')),
    ' ',
    web('https://j.k'),
  ],
  ['[![img](a)](b)', link('a', '![img'), '](b)'],
  [
    '[a/[id]/b.ts](a/[id]/b.ts) [[1]](c) ![a [b]](d.png)',
    link('a/[id]/b.ts', 'a/[id]/b.ts'),
    ' ',
    link('c', '[1]'),
    ' ',
    image('d.png', 'a [b]'),
  ],
  ['[see [a](b)] [x[0] [c[1]](d)', link('b', 'see [a'), '] [x[0] ', link('d', 'c[1]')],

  ['<https://a.io>. <b> <https://a.io', web('https://a.io'), '. <b> ', web('https://a.io')],
  ['see https://a.io/b?c=1.', 'see ', web('https://a.io/b?c=1'), '.'],
  ['http://a.io/b_(c) http://a.io(d)', web('http://a.io/b_(c)'), ' ', web('http://a.io'), '(d)'],
  ['（http://a.io/路径）。', '（', web('http://a.io/路径'), '）。'],
  ['访问http://localhost:3000即可', '访问', web('http://localhost:3000'), '即可'],
  ['访问http://localhost:3000/查看', '访问', web('http://localhost:3000/'), '查看'],
  ['访问http://localhost:3000/查看效果。', '访问', web('http://localhost:3000/'), '查看效果。'],
  ['服务运行在http://localhost:5173/上。', '服务运行在', web('http://localhost:5173/'), '上。'],
  ['访问http://localhost:3000/进行测试。', '访问', web('http://localhost:3000/'), '进行测试。'],
  ['打开http://localhost:3000/后点击登录。', '打开', web('http://localhost:3000/'), '后点击登录。'],
  ['请打开http://localhost:3000/设置。', '请打开', web('http://localhost:3000/'), '设置。'],
  ['访问http://localhost:3000/文档/首页', '访问', web('http://localhost:3000/文档/首页')],
  ['访问http://localhost:3000/登录 即可', '访问', web('http://localhost:3000/登录'), ' 即可'],
  ['访问http://localhost:3000/文档-首页', '访问', web('http://localhost:3000/文档-首页')],
  ['详见https://a.io/b/C的说明。', '详见', web('https://a.io/b/C'), '的说明。'],
  ['访问https://github.com/a/b了解更多', '访问', web('https://github.com/a/b'), '了解更多'],
  [
    '详见https://a.io/wiki/灯塔，https://a.io/b的/c',
    '详见',
    web('https://a.io/wiki/灯塔'),
    '，',
    web('https://a.io/b的/c'),
  ],
  ['下载 https://a.io/2024年报告.pdf', '下载 ', web('https://a.io/2024年报告.pdf')],
  ['下载https://a.io/2024年报告.pdf', '下载', web('https://a.io/2024年报告.pdf')],
  ['访问 http://localhost:3000/设置 即可', '访问 ', web('http://localhost:3000/设置'), ' 即可'],
  ['http://a.io/Moore’s_law’', web('http://a.io/Moore’s_law'), '’'],
  [
    '见https://a.io/b（推荐）或“https://a.io”的：',
    '见',
    web('https://a.io/b'),
    '（推荐）或“',
    web('https://a.io'),
    '”的：',
  ],
  ['http://[::1]:80/] http://[::1].', web('http://[::1]:80/'), '] ', web('http://[::1]'), '.'],
  [String.raw`http://a.io/Fog\_signal?a=1&amp;b=\~2.`, web('http://a.io/Fog_signal?a=1&b=~2'), '.'],
  ['http://a xhttp://a.io http://...', 'http://a xhttp://a.io http://...'],
]

// Each row is spread into arguments, and the rest parameter gathers all but the first. `%s` takes
// that first one, so a failing test is named by its Markdown. For the row with only an empty text,
// `expected` is an empty array.
test.each(cases)('%s', (text, ...expected) => {
  // The comparison is deep and ordered, so correct text that is split into two nodes fails, too.
  // `toEqual` ignores undefined properties, but a text node with a number in `word` wouldn't
  // match.
  expect(parseInline(text)).toEqual(nodes(expected))
})
