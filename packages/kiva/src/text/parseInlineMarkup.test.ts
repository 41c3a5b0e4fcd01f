/*
 * Checks which marks in a label count as markup and which stay text, by comparing a readable
 * rendering of the laid-out label with an expected string. The labels go through `layoutLabel`
 * instead of straight into the parser, so a failure can also come from the encoding of unclosed
 * tags, the splitting into lines or the decoding of entities. One table expects its labels back
 * unchanged, the next pairs labels with their styled parts, and the last test limits the time for
 * very long input. A new rule in the parser has to satisfy both tables, since they pull in
 * opposite directions.
 */
import { expect, it } from 'vitest'
import { fallbackMeasurer } from '../drawing/widths.ts'
import { cpuTime } from '../testing/cpuTime.ts'
import { layoutLabel } from './layoutLabel.ts'

/**
 * Keys are complete style values, not single flags, so a combination needs its own entry: 3 is
 * bold (1) plus italic (2). A style without an entry would show up as "undefined" in the braces.
 */
const STYLE_NAMES = new Map([
  [0, ''],
  [1, 'bold'],
  [2, 'italic'],
  [3, 'bold italic'],
  [4, 'code'],
  [8, 'subscript'],
])

/** Returns the visible text of a label. Styled parts are in braces, such as "{bold: Note}". */
function shownText(label: string): string {
  // Markdown is on, and the width of 4000 keeps the labels of the tables on one line, so "\n" in
  // an expected text stands for a break from the label itself.
  const { lines } = layoutLabel(label, true, fallbackMeasurer, 16, 4000)
  // Style 0 gets no braces, which lets an unstyled label compare equal to its own source.
  const partText = (text: string, style: number) => (style ? `{${STYLE_NAMES.get(style)}: ${text}}` : text)
  // Empty lines count too: "<br>" splits into two empty pieces, hence two empty lines, shown as a
  // single "\n".
  return lines.map(line => line.map(({ text, style }) => partText(text, style)).join('')).join('\n')
}

// People write these labels every day. A change of the rules for markup must not change any of them.

it.each([
  // Calculations
  'after 5*60*1000 ms',
  'Max 2**10 keys, then 2**12',
  'price*qty, tax*2',
  'a*(b+c) + d*(e+f)',
  '(a+b)*(c+d)*2',
  '(a+b)*2 and a*(b+c)',
  '2 * 3 * 4',
  '*net: 5*60',
  '5*60秒*1000',
  // Code
  'SELECT count(*), a*b',
  'SELECT a.*, b.* FROM a',
  'SELECT *, count(*) FROM t',
  'f(*args) then g(*args)',
  'f(*args, **kwargs) and g(*args, x*y)',
  'f(*a,*b)',
  'f(**a,**b), g(x)**2',
  'x=*p, y=*q',
  'error.*timeout.*retry',
  'Allow "*" origin, "*" header',
  'Allow *.example.com, not "*"',
  'Accept: */*',
  'image/*, video/*',
  'Cron */5 * * * *',
  'snake_case_name',
  '_id of user_id',
  '__init__() runs',
  '__init__',
  '`__eq__` and `__hash__`',
  'if __name__ == "__main__"',
  '定义__init__方法',
  // Paths
  'cp src/*.ts to lib/*.js',
  'src/*Test.ts, lib/*Test.ts',
  'src/**/*.ts and lib/**/*.ts',
  '*.ts and src/*.ts',
  '**/*.ts,**/*.js',
  '**/*.log !**.tmp',
  'Ignore **/dist/** and **/node_modules/**',
  '/users/*/posts/*',
  'test_*_data_*.csv',
  'src/__tests__ and lib/__tests__/app.ts',
  '__init__.py',
  '值班_2027_新.csv',
  // Placeholders
  'scp <source> <target>',
  'scp <source file> <target host>',
  'git commit -m <title>',
  'Render <table> or <ul>',
  'POST /login/<code>',
  'GET /verify/<code>/confirm',
  'from <a> to <b>.',
  '发送 <code> 给用户',
  // Web pages
  '<li>',
  "<div id='root'>",
  "<div id='root'></div>",
  '<ul><li></li></ul>',
  "Mount into <div id='root'>",
  'append <li>',
  'Render <ul><li>',
  'Return <div /> here',
  'Return <div />',
  '添加<li>',
  'Wrap it in "<p>".',
  // Hidden and missing texts
  '138****5678, 139****1234',
  '____年____月____日',
])('shows %s unchanged', label => expect(shownText(label)).toBe(label))

// Neighboring parts of one style merge into one run, so "<b>a **b** c</b>" has one pair of braces.
// Nested marks split runs instead: in "**a *b* c**" the style goes 1, 3, 1, which gives three.
it.each([
  ['**Note**: *it*', '{bold: Note}: {italic: it}'],
  ['**Note:** see', '{bold: Note:} see'],
  ['**Note:**text', '{bold: Note:}text'],
  ['**Note**s', '{bold: Note}s'],
  ['***x*** and _**y**_', '{bold italic: x} and {bold italic: y}'],
  ['**a *b* c**', '{bold: a }{bold italic: b}{bold:  c}'],
  ['**read()**/**write()**', '{bold: read()}/{bold: write()}'],
  ['**read**/**write**', '{bold: read}/{bold: write}'],
  ['**Sign in**(OAuth)', '{bold: Sign in}(OAuth)'],
  ['(**x**) "**y**"', '({bold: x}) "{bold: y}"'],
  ['**src/**: code, **.env**.', '{bold: src/}: code, {bold: .env}.'],
  ['*.ts files are *important*', '*.ts files are {italic: important}'],
  ['5*60 is **300**', '5*60 is {bold: 300}'],
  ['这是*重点*内容', '这是{italic: 重点}内容'],
  ['使用API**重点**内容', '使用API{bold: 重点}内容'],
  ['**重点（必填）：**内容', '{bold: 重点（必填）：}内容'],
  ['**C++**语言', '{bold: C++}语言'],
  ['这是__重点__和___要点___', '这是{bold: 重点}和{bold italic: 要点}'],
  ['，_重点_是', '，{italic: 重点}是'],
  ['__Note__: __read only__, __42__', '{bold: Note}: {bold: read only}, {bold: 42}'],
  ['**__init__**: *__new__*', '{bold: __init__}: {italic: __new__}'],
  // HTML
  ['<b>Run</b> <code>npm test</code>, H<sub>2</sub>O', '{bold: Run} {code: npm test}, H{subscript: 2}O'],
  ['<b>Total<br/>5*60</b>', '{bold: Total}\n{bold: 5*60}'],
  ['<b>Note', '{bold: Note}'],
  ['<font color="red">Error', 'Error'],
  ['Append\\n<li>', 'Append\n<li>'],
  ['User<hr>', 'User'],
  ['<b>User</b><hr>id<hr>', '{bold: User}\nid'],
  ['<p>One <p>two', 'One\ntwo'],
  ['Logo <img src="logo.png">', 'Logo '],
  ['<img src="logo.png">', ''],
  ['<br>', '\n'],
  ["<span style='color:red'>●</span> Down", '● Down'],
  ["Up: <span style='color:green'>✓", 'Up: ✓'],
  ['<b>User</b> <hr/>', '{bold: User}'],
  ['Title<br/><hr>', 'Title\n'],
  ["<i class='fa fa-user'></i> User", 'User'],
  ["<i class='fas fa-user fa-2x'></i>", 'user'],
  ["User <i class='bi bi-person'>", 'User '],
  ["<i class='bi bi-person'></i>", ''],
  ['<b>a **b** c</b>', '{bold: a b c}'],
  ['<a href="x" target="_blank">user_</a> _it_', 'user_ {italic: it}'],
  ['<div><p>注意：<i>重点</i></div>', '注意：{italic: 重点}'],
  ['**<title>** of <a href="x">it</a>', '{bold: <title>} of it'],
])('shows the markup in %s', (label, shown) => expect(shownText(label)).toBe(shown))

// Repeated, these pieces leave masses of marks or tags without a partner. Searching the rest of
// the text for a partner each time would take quadratic time.
it.each(['__a_', '**__a', '*a ', 'a* ', '*a **b _c ', '<b', '<title> '])(
  'reads a long text of %j quickly',
  part => {
    // Only the time counts here, the text is discarded. With 100,000 repeats, quadratic work would
    // mean about 10 billion steps.
    expect(cpuTime(() => shownText(part.repeat(100_000)))).toBeLessThan(2000)
  },
)
