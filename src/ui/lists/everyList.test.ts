// Searches the source code of the app for lists. A list with data from outside the app must only render its visible
// rows.
import { readdirSync, readFileSync } from 'node:fs'
import path from 'node:path'
import { type NodePath, parseSync, traverse, type types } from '@babel/core'
import { expect, test } from 'vitest'

const src = path.resolve(import.meta.dirname, '../..')

/** Components that only render the visible ones of their children. */
const LAZY_CONTAINERS = new Set(['LazyRows', 'ChoiceCard', 'SettingsCard', 'Section'])

/** Lists that are short for another reason, by file name. */
const SHORT_LISTS = {
  'a reply is rendered in chunks': /^features\/(markdown|code)\//,
  'a chat only renders visible turns, and a file only its visible lines':
    /\/(Transcript|TranscriptTurn|RoomTranscript|WorkLines|CodeView)\.tsx$/,
  'only a few of the items are shown':
    /\/(FileCards|UserAttachmentGrid|TarnbotGroupAvatar|NeedsYouCardStack|SlidesDeckView|FilesView)\.tsx$/,
  'the user creates the items one by one': /\/(PaintedMask|AnnotateOverlay|RoomBubble|ChatPlaceholder)\.tsx$/,
  'the items are in a card that only renders visible rows': /\/(ChoiceCard|ChangesView)\.tsx$/,
  'the app itself defines the items':
    /\/(Segments|ConfirmSheet|AppUpdateSheet|CronEditor|PlusSheet|TabStrip|HubUsageTab|EffortSlider|drawerListParts|MoreMenu|TabBar|RemoteKeyboardBar|SessionFrame|Welcome|drawTarnbotFace|spaceItemContentParts|SettingsScreen|ProjectIconColorPickerModal)\.tsx$/,
}

type Call = NodePath<types.CallExpression>

/** Finds `rows.map(row => <Row … />)`, unless the rows are a constant or only the first few are used. */
function rendersList(call: Call, code: string): boolean {
  const { callee } = call.node
  const renderItem = call.get('arguments')[0]
  if (callee.type !== 'MemberExpression' || !renderItem?.isArrowFunctionExpression()) return false
  if (!('name' in callee.property) || callee.property.name !== 'map') return false
  const list = code.slice(callee.object.start ?? 0, callee.object.end ?? 0)
  if (/^([A-Z][A-Z_]+\b|\[[^.]*\]$)|\.slice\(0, \w+\)$/.test(list)) return false
  return /^\s*[({]?[^'"`;]*<\w/.test(
    code.slice(renderItem.node.body.start ?? 0, renderItem.node.body.end ?? 0),
  )
}

function findLists(file: string): string[] {
  const code = readFileSync(path.join(src, file), 'utf8')
  const plugins: ['typescript', 'jsx'] = ['typescript', 'jsx']
  const tree = parseSync(code, { babelrc: false, configFile: false, parserOpts: { plugins } })
  const found: string[] = []
  if (!tree) throw new Error(`${file} can't be read`)
  traverse(tree, {
    CallExpression(call) {
      if (!rendersList(call, code)) return
      const around = call.findParent(parent => parent.isJSXElement() || parent.isFunction())
      const name = around?.isJSXElement() ? around.node.openingElement.name : undefined
      if (name?.type !== 'JSXIdentifier' || !LAZY_CONTAINERS.has(name.name))
        found.push(`${file}:${call.node.loc?.start.line}`)
    },
  })
  return found
}

test('every list with data from outside the app only renders its visible rows', () => {
  const files = readdirSync(src, { recursive: true, encoding: 'utf8' }).filter(
    file => file.endsWith('.tsx') && !/\.test\.|^features\/gallery\/|^ui\/(icons|artwork)\//.test(file),
  )
  const lists = files.flatMap(findLists)
  const unbounded = lists.filter(
    location => !Object.values(SHORT_LISTS).some(short => short.test(location.split(':')[0] ?? '')),
  )
  expect(unbounded).toEqual([])
  // Makes sure that the search finds any lists at all.
  expect(lists.length).toBeGreaterThan(20)
})
