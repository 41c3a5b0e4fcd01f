// Sample reply with two folder trees: one drawn with box characters, and one that is only indented.
import { diagramCodeBlock } from './diagramCodeBlock.ts'

export const sampleFolderTrees = [
  'What is in the lighthouse project, as printed by a tool:',
  diagramCodeBlock(`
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
  diagramCodeBlock(`
treeView-beta
  title 灯塔项目
  文档/
    读我.md ## 从这里开始
    值班表.csv

  日志/
    七月.txt
`),
].join('\n\n')
