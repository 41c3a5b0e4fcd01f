// Trees of files as agents write them.
import { fence } from './fence.ts'

/**
 * Box characters show the depth in the first tree and leading spaces in the second. The fence
 * trims just the ends, so indentation inside survives.
 */
export const folders = [
  'What is in the lighthouse project, as printed by a tool:',
  fence(`
---
config:
  treeView:
    showIcons: true
---
treeView-beta
lighthouse/
├── src/
│   ├── lamp.ts :::highlight ## turns the lamp
│   ├── beam & glass.ts
│   └── fog/
│       └── horn.ts
├── charts/
│   └── coast.svg
└── README.md ## start here
`),
  '只用缩进也可以：',
  fence(`
treeView-beta
  title 灯塔项目
  文档/
    读我.md ## 从这里开始
    值班表.csv

  日志/
    七月.txt
`),
].join('\n\n')
