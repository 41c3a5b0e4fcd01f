// The sample content of the user's space: one page of each kind, a folder, and files that chats created.
import { DEMO_HOME_FOLDER } from '../machine/demoDisk.ts'
import type {
  SpaceOutput,
  SpacePage,
  SpacePageContent,
  SpacePageDraft,
  SpacePageKind,
  StoredSpaceContent,
  StoredSpacePage,
} from '../workspace/spacePageStore.ts'

/**
 * Builds the stored form of a space from short descriptions of its pages. The inner function page
 * turns each description into a current record, a list of versions, comments and drafts, while
 * output does the same for files that belong to a chat. Every time is counted back from the moment
 * that the caller passes in, so the sample looks equally fresh whenever it is made. The long
 * contents are constants further down, and structured ones are turned into JSON strings on the way
 * in, because the store keeps them as text.
 */
const MINUTE = 60_000
/**
 * In milliseconds, like MINUTE. Ages of pages are given in minutes, so a day has to be divided by
 * MINUTE before it is added to one.
 */
const DAY = 24 * 60 * MINUTE

/**
 * The short description of a page. Fields of SpacePage are optional here, and page fills in what
 * is missing; only the title, the age and what SpacePageContent demands must be given.
 */
interface SamplePage extends Partial<SpacePage>, SpacePageContent {
  title: string
  kind?: SpacePageKind
  /**
   * Age of the latest version in minutes, counted back from now. Earlier versions and the creation
   * date are derived from it.
   */
  minutes: number
  comments?: StoredSpacePage['comments']
  textComments?: StoredSpacePage['textComments']
  /**
   * Without status and creation time, because page marks every draft as open and dates it like the
   * page's latest version.
   */
  drafts?: Omit<SpacePageDraft, 'createdAt' | 'status'>[]
  app?: StoredSpacePage['app']
  /** Earlier versions of the text, oldest first. */
  earlier?: string[]
}

export function createSampleSpace(now: number): StoredSpaceContent {
  // Turns an age in minutes into an ISO timestamp; a larger number means longer ago.
  const time = (minutes: number) => new Date(now - minutes * MINUTE).toISOString()

  // Expands a description into the stored page. The current record and the last version are built
  // from the same values, so revision, time and content agree between them.
  function page(id: string, sample: SamplePage): StoredSpacePage {
    const {
      title,
      kind = 'page',
      minutes,
      comments = [],
      textComments = [],
      drafts = [],
      earlier = [],
      app,
    } = sample
    // The second destructuring separates the content fields from the rest. The rest still holds
    // title, minutes and so on, which is why record picks single fields from it instead of
    // spreading it into the page.
    const { content, richContent, data, ...more } = sample
    const at = time(minutes)
    // Makes the page record as it stood at one revision. Title, folder and pinned state are the
    // same in every revision; just the number and updatedAt differ. The creation date lies three
    // days before the latest update: 3 * DAY / MINUTE is 4320, so a page of age 24 was created
    // 4344 minutes ago.
    const record = (revision: number, updatedAt: string): SpacePage => ({
      id,
      scopeSpaceId: null,
      title,
      kind,
      pinned: more.pinned ?? false,
      revision,
      spaceId: more.spaceId ?? null,
      parentPageId: more.parentPageId ?? null,
      rootPageId: more.rootPageId ?? null,
      sourceThreadId: more.sourceThreadId ?? null,
      trashedAt: null,
      createdAt: time(minutes + (3 * DAY) / MINUTE),
      updatedAt,
    })
    // Leaves richContent and data out entirely when a page has none, instead of storing them as
    // undefined.
    const pageContent = { content, ...(richContent && { richContent }), ...(data && { data }) }
    // Oldest first, with the current content last. The position in this list decides revision,
    // author and time of each version. Earlier versions consist of plain text alone.
    const texts = [...earlier.map(text => ({ content: text })), pageContent]
    // The first version counts as created and the others as updates. Authors alternate, beginning
    // with the agent, so a page with three versions has agent, local-user, agent.
    const versions = texts.map((text, index) => {
      // Versions lie 95 minutes apart, and the last one falls exactly on the page's own age. For
      // the page about the lamp, with age 24 and three texts, this gives 214, 119 and 24 minutes
      // ago.
      const timestamp = time(minutes + (texts.length - 1 - index) * 95)
      return {
        page: record(index + 1, timestamp),
        held: text,
        createdAt: timestamp,
        author: index % 2 ? 'local-user' : 'agent',
        operation: index ? 'update' : 'create',
      }
    })
    return {
      page: record(texts.length, at),
      held: pageContent,
      versions,
      comments,
      textComments,
      drafts: drafts.map(draft => ({ ...draft, status: 'open', createdAt: at })),
      ...(app && { app }),
    }
  }

  // Spread into a page to put it into the Harbour folder. The folder's own page spreads it too but
  // then sets parentPageId to null, which works because the later key wins; its root is therefore
  // itself.
  const harbour = { spaceId: 'space-harbour', parentPageId: 'page-harbour', rootPageId: 'page-harbour' }
  // The contents named here are constants declared below this function. That is fine as long as it
  // is called after the module has loaded; a call during loading would throw a ReferenceError.
  return {
    spaces: [{ id: 'space-harbour', title: 'Harbour', trashedAt: null }],
    pages: [
      page('page-harbour', { ...harbour, parentPageId: null, title: 'Harbour', content: '', minutes: 9000 }),
      page('page-evening', {
        title: 'How the lamp is lit',
        minutes: 24,
        pinned: true,
        sourceThreadId: 'thread-welcome',
        content: evening,
        earlier: ['# How the lamp is lit\n\nWith a match.', evening.replace('half an hour', 'an hour')],
        comments: [
          {
            id: 'comment-1',
            author: 'local-user',
            createdAt: time(70),
            content: 'Is this still right in winter?',
          },
          {
            id: 'comment-2',
            author: 'agent',
            createdAt: time(60),
            content: 'Yes. In winter the sensor takes over.',
          },
        ],
        textComments: [
          {
            id: 'note-1',
            thread: JSON.stringify({
              quote: 'Wipe the lens',
              messages: [
                { id: 'm1', author: 'local-user', body: 'With the soft cloth only.', createdAt: time(50) },
              ],
            }),
          },
        ],
        drafts: [
          {
            id: 'draft-battery',
            summary: 'Mention the reserve battery',
            ops: [
              {
                kind: 'insert',
                blockId: 'block-4',
                markdown: 'If the power fails, the reserve battery lasts **nine hours**.',
              },
            ],
          },
        ],
      }),
      page('page-visitors', {
        ...harbour,
        title: 'Questions that visitors ask',
        minutes: 190,
        content: '',
        richContent: JSON.stringify(visitors),
      }),
      page('page-handbook', { ...harbour, title: '灯塔手册', minutes: 700, content: handbook }),
      page('page-festival', {
        title: 'Harbour festival',
        kind: 'slides',
        minutes: 55,
        sourceThreadId: 'thread-everything',
        content: '',
        data: JSON.stringify(festival),
      }),
      page('page-hours', {
        title: 'Lamp hours',
        kind: 'sheet',
        minutes: 130,
        sourceThreadId: 'thread-deploy',
        content: '',
        data: JSON.stringify(lampHours()),
      }),
      page('page-plan', {
        title: 'Where the buoys lie',
        kind: 'board',
        minutes: 400,
        sourceThreadId: 'thread-hub-season',
        content: '',
        data: JSON.stringify(buoys),
      }),
      page('page-poster', {
        ...harbour,
        title: 'Poster for the open day',
        kind: 'design',
        minutes: 1500,
        content: '',
        data: JSON.stringify(poster),
      }),
      page('app-ships', {
        title: 'Ship counter',
        kind: 'app',
        minutes: 80,
        sourceThreadId: 'thread-everything',
        content: shipCounter,
        app: { description: 'Counts the ships that pass the tower', capabilities: [] },
      }),
    ],
    outputs: [
      output('output-handbook', 'papers/handbook.docx', 'The keeper’s handbook', 'file', time(260)),
      output('output-tides', 'data/tides.csv', 'This week’s tides', 'sheet', time(35)),
      output('output-harbour', 'pictures/harbour.png', 'The harbour at sunset', 'image', time(300)),
    ],
    done: {},
  }
}

/**
 * Describes a file that a chat made. All outputs share the same chat and project folder, and the
 * path is relative to that folder.
 */
function output(id: string, path: string, title: string, kind: string, updatedAt: string): SpaceOutput {
  return {
    id,
    kind,
    title,
    path,
    workspaceRoot: `${DEMO_HOME_FOLDER}/lighthouse`,
    threadId: 'thread-tests',
    threadTitle: 'Tests for the tide table',
    trashedAt: null,
    updatedAt,
  }
}

/**
 * Used twice: as the current text, and with "half an hour" replaced by "an hour" as the version
 * before it. If that phrase is reworded, replace finds nothing and both versions become equal.
 */
const evening = `# How the lamp is lit

Begin **half an hour** before sunset, whatever the weather.

1. Wipe the lens, first inside, then outside
2. Check the turning gear by hand
3. Switch the lamp on and wait until it burns steadily

The sensor would do it by itself, but it can't see salt on the glass.

| Month | Light at | Out at |
| --- | --- | --- |
| May | 20:40 | 05:10 |
| December | 16:10 | 08:20 |

> A lamp that is lit too early costs a penny. One that is lit too late costs a ship.`

const handbook = `# 灯塔手册

每天日落前半小时点灯。有雾时同时开启雾笛。

## 每晚

- 擦拭透镜
- 检查备用电池
- 把天气记入夜间日志

## 遇到风暴

先降旗，再关上朝海一侧的百叶窗。`

/**
 * Makes a text leaf for the rich content below; marks such as bold become keys beside the text.
 */
const text = (value: string, marks: object = {}) => ({ text: value, ...marks })
/**
 * List items are ordinary paragraphs with a list style and an indent, side by side with the
 * others, not children of a list node.
 */
const visitors = [
  { type: 'h2', children: [text('How far can it be seen?')] },
  {
    type: 'p',
    children: [
      text('On a clear night '),
      text('18 sea miles', { bold: true }),
      text(', which is as far as the horizon allows.'),
    ],
  },
  { type: 'h2', children: [text('Does anybody live here?')] },
  { type: 'p', children: [text('No longer. The lamp’s R&D is done at the harbour office.')] },
  { type: 'p', listStyleType: 'disc', indent: 1, children: [text('Open from May to September')] },
  { type: 'p', listStyleType: 'disc', indent: 1, children: [text('132 steps, no lift')] },
]

/**
 * Each slide fills different fields: body text, a table, a chart, bullets. Table rows have as many
 * cells as the header row, and the chart has one value per label.
 */
const festival = {
  slides: [
    {
      title: 'Harbour festival',
      subtitle: 'Saturday, 12 June',
      body: 'A day for everyone who makes a living from the sea, and for those who just enjoy the view.',
      notes: 'Begin with last year’s picture. Thank the pilots.',
    },
    {
      title: 'The day',
      elements: [
        {
          type: 'table',
          rows: [
            { cells: ['Time', 'What', 'Where'] },
            { cells: ['10:00', 'Parade of boats', 'East pier'] },
            { cells: ['14:00', 'Tug-of-war', 'Slipway'] },
            { cells: ['22:15', 'The lamp is lit by a guest', 'Tower'] },
          ],
        },
      ],
      notes: 'If it rains, the tug-of-war moves into the boathouse.',
    },
    {
      title: 'Visitors in recent years',
      elements: [
        {
          type: 'chart',
          labels: ['2023', '2024', '2025'],
          series: [{ name: 'Visitors', values: [820, 1140, 1360] }],
        },
      ],
    },
    {
      title: 'Still to be decided',
      bullets: ['Who brings the long table', 'A second band for the evening', 'Parking behind the church'],
    },
  ],
}

function lampHours() {
  // Night, hours of the lamp, hours of the horn. The column order matters, because the formulas
  // refer to B and C.
  const nights = [
    ['Mon', 7.5, 0],
    ['Tue', 7.6, 2],
    ['Wed', 7.6, 0],
    ['Thu', 7.7, 5.5],
    ['Fri', 7.7, 1],
    ['Sat', 7.8, 0],
    ['Sun', 7.8, 0],
  ]
  // Sheet rows count from 1 and the header takes the first, hence at + 2: Monday, at 0, gets
  // =B2+C2, and Sunday, at 6, gets =B8+C8.
  const rows = [
    ['Night', 'Lamp (h)', 'Fog horn (h)', 'Both'],
    ...nights.map((night, at) => [...night, `=B${at + 2}+C${at + 2}`]),
  ]
  // The sums cover rows 2 to 8, the seven nights. The ranges are fixed text, so they need a change
  // if nights are added or removed.
  rows.push(['Week', '=SUM(B2:B8)', '=SUM(C2:C8)', '=SUM(D2:D8)'])
  // Flattens a table into single cells with positions counted from 0. A string that starts with
  // "=" goes into f, with v left null; anything else is a plain value, including 0. The week's
  // lamp total becomes r 8, c 1, v null.
  const cells = (table: unknown[][]) =>
    table.flatMap((row, r) =>
      row.map((value, c) =>
        typeof value === 'string' && value.startsWith('=') ? { r, c, v: null, f: value } : { r, c, v: value },
      ),
    )
  const oil = [
    ['Month', 'Litres'],
    ['April', 38],
    ['May', 31],
    ['June', 26],
  ]
  return {
    sheets: [
      { id: 'week', name: 'This week', cells: cells(rows) },
      { id: 'oil', name: 'Oil', cells: cells(oil) },
    ],
  }
}

const buoys = {
  elements: [
    { type: 'rectangle' },
    { type: 'text', text: 'Green: keep it to starboard when coming in' },
    { type: 'text', text: 'Red: keep it to port' },
    { type: 'arrow' },
    { type: 'ellipse' },
    { type: 'text', text: 'Wreck, 4 m deep at low tide' },
  ],
}

/**
 * The boards measure 420 by 594, the size of an A2 sheet in millimetres, as the notes say. The
 * front's html sets its height to 100vh, so it fills whatever frame shows it.
 */
const poster = {
  pages: [{}],
  notes: 'Printed on A2, two colours.',
  boards: [
    {
      id: 'front',
      name: 'Front',
      w: 420,
      h: 594,
      html: `<div style="height:100vh;display:grid;align-content:end;padding:32px;box-sizing:border-box;color:#fff6c8;background:linear-gradient(#1d2050,#e9835a);font:600 17px/1.4 system-ui"><div style="font-size:56px;line-height:1">Open<br>tower</div><p>Sunday, 13 June, 10 am to 6 pm<br>132 steps. One view.</p></div>`,
    },
    { id: 'back', name: 'Back', w: 420, h: 594, html: '' },
  ],
}

/**
 * A whole HTML document that loads nothing from elsewhere. The script comes after the list and the
 * total, so both exist when it looks them up. Counts live in the output elements alone and begin
 * at 0 again on reload; Number is needed because an output's value is a string, and "0" + 1 would
 * give "01". Backticks and dollar braces would need escaping in here.
 */
const shipCounter = `<!doctype html>
<html lang="en">
<head>
<meta name="viewport" content="width=device-width, initial-scale=1">
<style>
  :root { color-scheme: light dark }
  body { margin: 0; padding: 24px; font: 17px/1.5 system-ui, sans-serif }
  ul { padding: 0; list-style: none }
  li { display: flex; align-items: center; gap: 12px; padding: 10px 0; border-bottom: 1px solid #8884 }
  span { flex: 1 }
  output { min-width: 2ch; text-align: right; font-variant-numeric: tabular-nums }
  button { width: 44px; height: 44px; border: 0; border-radius: 50%; font: inherit; font-size: 22px; color: #fff; background: #e0672f }
</style>
</head>
<body>
<h1>Ships today</h1>
<ul></ul>
<p>Total: <output id="all">0</output></p>
<script>
  const list = document.querySelector('ul')
  const all = document.querySelector('#all')
  for (const name of ['Ferry', 'Fishing boat', 'Freighter', 'Sail']) {
    const row = document.createElement('li')
    row.innerHTML = '<span></span><output>0</output><button type="button">+</button>'
    row.firstChild.textContent = name
    row.lastChild.ariaLabel = 'Count: ' + name
    row.lastChild.onclick = () => {
      row.children[1].value = Number(row.children[1].value) + 1
      all.value = Number(all.value) + 1
    }
    list.append(row)
  }
</script>
</body>
</html>`
