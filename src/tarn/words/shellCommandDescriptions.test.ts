/*
 * Checks the wording that shell commands and tool calls get in the interface, mostly with tables
 * of an input and its expected text. Sentences come from `deriveReadableCommandDisplay` and are
 * compared in English and Chinese. Rows come from `commandRowParts`, where `literal` tells a
 * command line from a description of it. The language is passed as an argument or left out, so the
 * tests share no state and can run in any order.
 */
import { expect, test } from 'vitest'
import type { Language } from '@/i18n'
import {
  commandRowParts,
  deriveFriendlyCommandTarget,
  deriveReadableCommandDisplay,
  describeSearchToolTarget,
  failedReadRowText,
  isNotFoundToolFailureText,
} from './shellCommandDescriptions'
import { localizeTarnAppsToolAction, localizeToolHeading } from './toolHeadings'

/**
 * Passes `false` to get the form for a finished command, such as "Read" instead of "Reading".
 */
const describeCommand = (line: string, language: Language = 'en') => {
  const { verb, target } = deriveReadableCommandDisplay(line, false, language)
  return `${verb} ${target}`
}
/**
 * Longer than the 30 characters that a search pattern may have, so 27 of them and "..." remain.
 */
const LONG = 'x'.repeat(40)

// Each row holds a command line, its English text and its Chinese text. The last row shows the
// limit of 140: "npm run " has 8 characters, 129 more make 137, and "..." fills the rest.
test.each([
  ["bash -lc 'cat src/a.md lib/b.md'", 'Read src/a.md, lib/b.md', '已读取 src/a.md, lib/b.md'],
  ['cat $HOME/x', 'Ran cat $HOME/x', '已运行 cat $HOME/x'],
  ['ls -la', 'Listed directory', '已列出 目录'],
  ['ls -la src 2>/dev/null', 'Listed src', '已列出 src'],
  ['ls /', 'Listed /', '已列出 /'],
  ['rm -rf', 'Removed file', '已移除 文件'],
  ['cp -r a packages/app/b', 'Copied app/b', '已复制 app/b'],
  ['find src -maxdepth 2 -name "*.ts"', 'Found files in src', '已找到 src 中的文件'],
  ['fd notes', 'Found notes', '已找到 notes'],
  ['fd -t f --exclude dist notes', 'Found notes', '已找到 notes'],
  ['fd -e ts', 'Found files', '已找到 文件'],
  ['rg -n "save button" src', 'Searched for save button in src', '已搜索 save button（src）'],
  ['grep -A 3 设置 .', 'Searched for 设置 in this folder', '已搜索 设置（当前文件夹）'],
  ['grep -r --include "*.ts" TODO src', 'Searched for TODO in src', '已搜索 TODO（src）'],
  ['grep -rn -e TODO -e FIXME src', 'Searched for TODO in src', '已搜索 TODO（src）'],
  [`rg ${LONG}`, `Searched for ${'x'.repeat(27)}...`, `已搜索 ${'x'.repeat(27)}...`],
  ['rg "=>" src', 'Searched for => in src', '已搜索 =>（src）'],
  ['rg ./lib/a .', 'Searched in lib/a', '已搜索 lib/a'],
  ['rg --files', 'Searched files', '已搜索 文件'],
  ['git status --short', 'Checked git status', '已检查 git status'],
  ['git -C /repo --no-pager checkout -b next', 'Switched to next', '已切换到 next'],
  ['git --no-pager', 'Ran git', '已运行 git'],
  ['git stash pop', 'Ran git stash pop', '已运行 git stash pop'],
  ["python3 - <<'EOF'\nprint(1)\nEOF", 'Ran python script', '已运行 python 脚本'],
  ['node --eval "1"', 'Ran node --eval "1"', '已运行 node --eval "1"'],
  ["osascript -e 'beep'", 'Ran AppleScript', '已运行 AppleScript'],
  [`npm run ${'y'.repeat(200)}`, `Ran npm run ${'y'.repeat(129)}...`, `已运行 npm run ${'y'.repeat(129)}...`],
])('describes %j as "%s" and "%s"', (line, english, chinese) => {
  expect(describeCommand(line)).toBe(english)
  expect(describeCommand(line, 'zh')).toBe(chinese)
})

test('a row names the files that were read or the text that was searched for, and shows other commands as they are', () => {
  // `true` means that the command is still running, hence "Reading" and "Searching".
  const row = (line: string) => commandRowParts(line, true, 'en')
  expect(row('cat src/a.md lib/b.md')).toEqual({
    heading: 'Reading',
    object: 'a.md, b.md',
    literal: false,
    mono: true,
  })
  expect(row('rg TODO src')).toMatchObject({ heading: 'Searching', object: 'for TODO in src', mono: false })
  // Neither the `cd` before a search nor the pipe after it keeps the line from counting as a
  // single search.
  expect(row('cd app && rg TODO src | head')).toMatchObject({ object: 'for TODO in src' })
  expect(row('ls -la && rg TODO src')).toMatchObject({ object: 'ls -la && rg TODO src', literal: true })
  // The apostrophe in the comment must not open a quote. Otherwise the line break would count as
  // quoted and wouldn't become "; ".
  expect(row("grep foo a.txt # don't care\ngit push --force")).toMatchObject({
    object: 'grep foo a.txt; git push --force',
    literal: true,
  })
  // Inside a here-document, "#" is text and doesn't start a comment, so the title stays.
  expect(row('cat > a.md <<EOF\n# Title\nEOF')).toMatchObject({ object: 'cat > a.md <<EOF # Title EOF' })
  // No "#" may cut off the rest of these lines. It follows an escaped space, is quoted, belongs to
  // an expansion or marks a PowerShell block comment. The last line is nothing but a comment and
  // is shown whole, so that the row isn't empty.
  for (const command of [
    'ls a\\ #b; rm b',
    'echo "$(gh issue view "Bug #1")" && rm b',
    "echo $'it\\'s #1'; rm b",
    `ls $\{line%% #*}; rm b`,
    '<# setup #> Remove-Item b',
    "# don't",
  ])
    expect(row(command)).toMatchObject({ object: command, literal: true })
  expect(row("cat a # don't show …")).toMatchObject({ object: 'cat a …', literal: true })
  // The call operator, the quotes, the folder and the extension of the script are dropped, and
  // repeated spaces shrink to one.
  expect(row("& 'C:\\tools\\build.ps1' -Fast   now")).toMatchObject({
    heading: 'Running',
    object: 'build -Fast now',
    literal: true,
  })
  expect(row('rm -rf dist')).toMatchObject({ object: 'rm -rf dist', literal: true })
  expect(row(' ')).toBeUndefined()
})

// A line break becomes "; ", but not within quotes, after `do`, or where a backslash or a pipe
// continues the command. Setup such as `set -e` is dropped unless nothing else is left.
test.each([
  ['set -e\nnpm run build\r\nssh lamp "sudo a\nb"', 'npm run build; ssh lamp "sudo a b"'],
  [
    "bash -lc '# Build first\nset -euo pipefail\n\nnpm test && \\\n  npm run build |\n  tail'",
    'npm test && npm run build | tail',
  ],
  ['for f in a b; do\n  rm $f\ndone\ncp a b', 'for f in a b; do rm $f; done; cp a b'],
  ["tee a.md <<'EOF'\n# Title\nwords\nEOF", "tee a.md <<'EOF' # Title words EOF"],
  ['set -e', 'set -e'],
])('a row shows the script %j as "%s"', (line, object) => {
  expect(commandRowParts(line, false, 'en')).toMatchObject({ object, literal: true })
})

test('a shell that is started without a command has a readable name', () => {
  expect(deriveFriendlyCommandTarget('C:/Windows/powershell.exe')).toBe('PowerShell')
  expect(deriveFriendlyCommandTarget('cmd')).toBe('Command Prompt')
  // The limit is 72, and three characters are reserved for the ending: "npm " and 65 letters make
  // 69.
  expect(deriveFriendlyCommandTarget(`npm ${'z'.repeat(80)}`)).toBe(`npm ${'z'.repeat(65)}…`)
})

test('says what a search tool searched for, and where', () => {
  expect(describeSearchToolTarget({ pattern: 'TODO', path: '/p/src/lib' })).toBe('for TODO in src/lib')
  expect(describeSearchToolTarget({ pattern: '..', path: '' })).toBeUndefined()
})

test('a failed read says whether the file is missing', () => {
  expect(failedReadRowText('src/a.md, b.md', false)).toBe("Couldn't read a.md, b.md")
  expect(failedReadRowText('', true)).toBe("Couldn't find file")
  expect(failedReadRowText('', true, 'zh')).toBe('没找到文件')
  expect(isNotFoundToolFailureText(undefined, 'Error: enoent: a.md')).toBe(true)
  // Only texts are examined, so the number 404 doesn't count as "not found".
  expect(isNotFoundToolFailureText('Permission denied', 404)).toBe(false)
})

test('translates headings into Chinese, including those of connected apps', () => {
  expect(localizeToolHeading('Tarn Apps: Run app actions', 'zh')).toBe('Tarn 应用：执行操作')
  expect(localizeToolHeading('Tarn created a task', 'zh')).toBe('已创建任务')
  // Plain objects inherit a property with this name. A heading that has no translation must come
  // back unchanged, not as that property.
  expect(localizeToolHeading('constructor', 'zh')).toBe('constructor')
  expect(localizeTarnAppsToolAction('COMPOSIO_SEARCH_TOOLS', 'zh')).toBe('查找可用操作')
  expect(localizeTarnAppsToolAction('GMAIL_SEND_EMAIL', 'zh')).toBe('Gmail send email')
})
