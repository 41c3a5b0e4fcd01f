// A sample reply with every Markdown element that agents use.

export const SAMPLE_MARKDOWN = `# Why the session list was slow

The list asked the computer **once for every row**. It now asks *once for all*, see [the notes](docs/notes.md) and
\`src/tarn/live/list.ts:42\`. The old ~~cache~~ is gone; nothing else was touched, not even \`npm run build\`.

## What I did

1. Measured the first screen with ten, sixty and **two hundred** sessions.
2. Moved the request up:

   \`\`\`ts
   const rows = await desktop.request('workspace.list', { limit: 60 })
   // One answer for the whole list: the rows are drawn as they come.
   return rows.map(({ id, title }) => ({ id, title: title ?? 'New chat' }))
   \`\`\`

3. Looked at what is left:
   - the titles, which come from \`/Users/me/projects/tarn/titles.py\`
   - the icons
     - and their colours

- [x] One request for all rows
- [x] A test that counts the requests
- [ ] Remove the old cache after the next release

| Step | Before | After | What changed |
|---|---:|---:|---|
| open | 420 ms | 90 ms | One request instead of sixty-one |
| scroll | 31 ms | 12 ms | Rows keep their height |
| search | 55 ms | n/a | Not touched yet |

> A list that feels instant is worth more than a list that can do everything.

> [!NOTE]
> The preview runs at http://localhost:3000/sessions and the pull request is at [example.com](https://example.com/pull/7).

> [!TIP]
> Ask for the **numbers** again after the next release.

> [!IMPORTANT]
> The chat [Tidy up the cache](thread:abc) has the rest.

> [!WARNING]
> Phones with an old app still ask for every row.

> [!CAUTION]
> Don't delete \`titles.db\` while an agent works.

### How the time adds up

The time for $n$ rows was $t(n) = t_0 + n \\cdot \\bar{t}$ with $\\bar{t} \\approx 6.8\\,\\text{ms}$, and $\\frac{t(60)}{t_0}$ was far too much:

$$
T = \\sum_{i=1}^{n} \\left( t_{\\text{ask}} + \\frac{s_i}{b} \\right) \\qquad\\Rightarrow\\qquad T' = t_{\\text{ask}} + \\frac{1}{b} \\sum_{i=1}^{n} s_i
$$

\`\`\`openui
a = Stat('Opening', '90 ms', '-79% vs last week')
b = Stat('Requests', '1', '-60')
c = Progress('Rows that keep their height', 92)
root = Column([Grid([a, b], 2), c])
\`\`\`

\`\`\`python
def slowest(steps: list[Step]) -> Step:
    """The step that took longest, or the first of equals."""
    return max(steps, key=lambda step: step.milliseconds)  # a line that is longer than any phone is wide
\`\`\`

---

[Opening times this week](tarn:visual:week)

The [rest of the day](tarn:visual:charts) looks the same.

中文也一样清楚：列表现在只请求一次，**速度快了四倍**。
`

/** Sample visuals by id, in the format that the computer sends. */
export const SAMPLE_VISUAL_JSON_BY_ID: Readonly<Record<string, string>> = {
  week: JSON.stringify({
    title: 'Opening times this week',
    blocks: [
      {
        type: 'line-chart',
        labels: ['Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat', 'Sun'],
        series: [
          { name: 'Before', values: [410, 420, 405, 431, 418, 399, 422] },
          { name: 'After', values: [405, 400, 210, 130, 98, 92, 90] },
        ],
      },
    ],
  }),
  charts: JSON.stringify({
    kind: 'column',
    gap: 24,
    children: [
      {
        kind: 'chart',
        chart_type: 'bar',
        labels: ['Mon', 'Tue', 'Wed', 'Thu', 'Fri'],
        series: [{ label: 'Runs', values: [12, 19, 8, 23, 17] }],
        height: 180,
      },
      {
        kind: 'chart',
        chart_type: 'area',
        labels: ['6:00', '9:00', '12:00', '15:00', '18:00', '21:00'],
        series: [
          { label: 'Read', values: [20, 60, 85, 70, 92, 40] },
          { label: 'Written', values: [5, 22, 41, 30, 48, 12], color: 'series3' },
        ],
        height: 200,
      },
      {
        kind: 'grid',
        columns: 2,
        gap: 16,
        children: [
          {
            kind: 'stat',
            label: 'Tests passed',
            value: '1,284',
            detail: '+31 since Monday',
            color: 'positive',
            trend: [1100, 1130, 1128, 1190, 1241, 1284],
          },
          {
            kind: 'stat',
            label: 'Build time',
            value: '42 s',
            delta: '-18%',
            detail: 'vs last week',
            lower_is_better: true,
            trend: [61, 58, 59, 52, 47, 42],
          },
        ],
      },
      { kind: 'gauge', label: 'Context used', value: 64, min: 0, max: 100, unit: '%', color: 'series1' },
      {
        kind: 'donut',
        label: 'Tokens',
        slices: [
          { label: 'Reading', value: 9200, color: 'series1' },
          { label: 'Writing', value: 3100, color: 'series2' },
          { label: 'Thinking', value: 1900, color: 'series3' },
        ],
      },
      {
        kind: 'heatmap',
        color: 'positive',
        rows: ['Mon', 'Wed', 'Fri'],
        columns: Array.from({ length: 18 }, (_, week) => (week < 6 ? 'Jan' : week < 12 ? 'Feb' : 'Mar')),
        values: [0, 1, 2].map(day =>
          Array.from({ length: 18 }, (_, week) => Math.max(0, ((week * 7 + day * 5) % 13) - 3)),
        ),
      },
      { kind: 'progress', label: 'Moving files', value: 37, max: 50, detail: '37 of 50', color: 'series4' },
    ],
  }),
  controls: JSON.stringify({
    kind: 'card',
    gap: 12,
    children: [
      { kind: 'tabs', labels: ['Week', 'Month', 'Year'], selected: 1 },
      { kind: 'toggle', label: 'Count weekends', value: true },
      { kind: 'select', label: 'Unit', options: ['ms', 's'], selected: 0 },
      { kind: 'slider', label: 'Rows', value: 60, min: 0, max: 200 },
      { kind: 'input', label: 'Name', value: '', placeholder: 'Untitled' },
      { kind: 'button', label: 'Run again', disabled: false },
      {
        kind: 'table',
        columns: ['Step', 'Before', 'After', 'Change'],
        rows: [['open', '420', '90', '−79%']],
      },
      {
        kind: 'canvas',
        width: 300,
        height: 80,
        shapes: [
          { kind: 'line', x1: 10, y1: 60, x2: 290, y2: 60, width: 1, color: 'faint' },
          {
            kind: 'polyline',
            points: [
              [10, 50],
              [90, 20],
              [170, 40],
              [290, 10],
            ],
            width: 2,
            color: 'accent',
          },
          { kind: 'circle', x: 290, y: 10, radius: 4, color: 'accent' },
          { kind: 'label', x: 12, y: 76, text: 'start', color: 'muted' },
        ],
      },
    ],
  }),
}
