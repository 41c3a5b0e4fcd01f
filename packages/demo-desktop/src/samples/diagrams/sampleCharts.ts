// Sample reply with many types of charts, about a harbour and its lighthouse. The last one is too large to be drawn.
import { diagramCodeBlock } from './diagramCodeBlock.ts'

/**
 * Several charts hold numbers that must fit together. The bar and the line have 12 values each,
 * one for each month, and the highest, 110, stays below the axis end of 120. Electricity takes in
 * 120.5 + 60 + 22 = 202.5 and gives out 80 + 70 + 52.5 = 202.5. Tides are quoted because their
 * name contains a comma, which otherwise separates the columns. Each radar curve has six values
 * for the six axes. The fields of the lamp message follow one another without a gap from bit 0 to
 * 95, while the last packet spans 320,000 bits in a single field.
 */
export const sampleCharts = [
  'What the harbour shop sold this year and last year:',
  diagramCodeBlock(`
%%{init: {"themeVariables": {"xyChart": {"plotColorPalette": "#3d7ea6, #e07a5f"}}}}%%
xychart
  title "每月销售额 Monthly sales"
  x-axis [Jan, Feb, Mar, Apr, May, Jun, Jul, Aug, Sep, Oct, Nov, Dec]
  y-axis "Thousands" 0 --> 120
  bar "Nets & ropes" [50, 60, 75, 82, 95, 105, 110, 102, 92, 85, 70, 60]
  line "去年" [45, 52, 64, 80, 88, 91, 99, 100, 84, 77, 66, 58]
`),
  'Where this year’s money for the lighthouse goes:',
  diagramCodeBlock(`
%%{init: {"themeVariables": {"pie1": "#1f3a5f", "pie2": "#ffd54f"}}}%%
pie showData title 灯塔预算 2026
  "Oil & wicks" : 420
  "Keeper 守灯人" : 380
  "Glass" : 130
  "Boat" : 90
  "Paint" : 45
  "Biscuits" : 12
`),
  'Where the harbour’s energy comes from, and where it goes:',
  diagramCodeBlock(`
---
title: 港口能源 Heat & power
config:
  sankey:
    suffix: " MWh"
    nodeColors:
      风 Wind: "#3d7ea6"
      Sun: "#f1c40f"
---
sankey
风 Wind,Electricity,120.5
Sun,Electricity,60
"Tides, waves & currents",Electricity,22
Electricity,灯塔,80
Electricity,Workshop,70
Electricity,Losses,52.5
Oil,Workshop,12
Oil,Boats,30
`),
  'What takes up space on the harbour office’s disk:',
  diagramCodeBlock(`
treemap-beta
title 磁盘 Disk & what fills it
"Home 主目录"
  "Photos & films": 430
  "日志 Logs": 120
  "Charts"
    "Sea": 210
    "Coast": 88
  "Old mail": 42:::old
"System"
  "Library": 210
  "Programs": 150
  "Caches": 35
"Free 可用": 260
classDef old fill:#c0392b,color:#fff
`),
  'What is worth doing first:',
  diagramCodeBlock(`
quadrantChart
  title 优先级 Priorities & plans
  x-axis Easy --> Hard
  y-axis Of little use --> "用处大"
  quadrant-1 Plan it
  quadrant-2 Do it now
  quadrant-3 When it rains
  quadrant-4 Leave it
  classDef soon color: #c0392b, radius: 7
  Clean the glass:::soon: [0.15, 0.85]
  换灯: [0.72, 0.9]
  Paint the door: [0.2, 0.25]
  Train the gulls: [0.93, 0.12] color: #f1c40f, stroke-color: #1f3a5f, stroke-width: 2px
`),
  'What keepers and sailors have in common:',
  diagramCodeBlock(`
venn-beta
title "守灯人 & sailors"
set Keepers ["守灯人 Keepers"]: 16
  text k["Oil & wicks"]
set Sailors: 20
  text s["Ropes"]
set Gulls ["海鸥"]: 8
union Keepers,Sailors ["Storms"]: 5
union Keepers,Sailors,Gulls ["Fish"]
style Keepers,Sailors,Gulls fill:#c0392b
`),
  'How the two lamps compare:',
  diagramCodeBlock(`
radar-beta
  title 新旧灯塔 Old & new lamp
  axis r["Range 射程"], b["Brightness"], s["Silence"]
  axis o["Oil saved"], w["Storms & rain"], c["Beauty"]
  curve old["Old lamp"]{60, 45, 80, 30, 70, 95}
  curve new["新灯"]{95, 90, 40, 85, 80, 50}
  max 100
`),
  'And what a message between two lighthouses looks like:',
  diagramCodeBlock(`
packet
title 灯塔消息 Lamp message
0-7: "From"
8-15: "To"
16: "紧急"
17-23: "Kind"
24-31: "Length"
32-63: "Time & date"
64-95: "Words"
`),
  'This one is too large to draw, so it’s shown as text:',
  diagramCodeBlock('packet\n0-319999: "海 The whole sea"'),
].join('\n\n')
