// Looks through the code of the app: wherever a list is drawn that comes from outside, only its rows in sight are.
import { readdirSync, readFileSync } from 'node:fs'
import path from 'node:path'
import { type NodePath, parseSync, traverse, type types } from '@babel/core'
import { expect, test } from 'vitest'

const src = path.resolve(import.meta.dirname, '../..')

/** They draw the rows in sight of what stands in them. */
const LAZY_CONTAINERS = new Set(['Rows', 'ChoiceCard', 'SettingsCard', 'Section'])

/** Lists that are short for another reason, by their files. */
const SHORT_LISTS = {
  'a reply comes in portions': /^features\/(markdown|code)\//,
  'a chat draws the turns in sight, a file its lines':
    /\/(Transcript|TranscriptTurn|RoomTranscript|WorkLines|CodeView)\.tsx$/,
  'a few are taken of all':
    /\/(FileCards|UserAttachmentGrid|TarnbotGroupAvatar|NeedsYouDeck|SlidesDeckView|FilesView)\.tsx$/,
  'the user makes them one by one': /\/(PaintedMask|AnnotateOverlay|RoomBubble|ChatPlaceholder)\.tsx$/,
  'what a card is handed stands in it': /\/(ChoiceCard|ChangesView)\.tsx$/,
  'the app itself names them':
    /\/(Segments|ConfirmSheet|AppUpdateSheet|CronEditor|PlusSheet|TabStrip|HubUsageTab|EffortSlider|drawerListParts|MoreMenu|TabBar|RemoteKeyboardBar|SessionFrame|Welcome|drawTarnbotFace|bodyParts|SettingsScreen|ProjectIconColorPickerModal)\.tsx$/,
}

type Call = NodePath<types.CallExpression>

/** `rows.map(row => <Row … />)`, where the app doesn't write the rows itself or take the first few of them. */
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

test('every list from outside draws its rows in sight', () => {
  const files = readdirSync(src, { recursive: true, encoding: 'utf8' }).filter(
    file => file.endsWith('.tsx') && !/\.test\.|^features\/gallery\/|^ui\/(icons|artwork)\//.test(file),
  )
  const lists = files.flatMap(findLists)
  const unbounded = lists.filter(
    place => !Object.values(SHORT_LISTS).some(short => short.test(place.split(':')[0] ?? '')),
  )
  expect(unbounded).toEqual([])
  // It does find lists.
  expect(lists.length).toBeGreaterThan(20)
})
