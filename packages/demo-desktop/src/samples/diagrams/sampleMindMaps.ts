// Sample reply with two mind maps of a holiday, in English and in Chinese.
import { diagramCodeBlock } from './diagramCodeBlock.ts'

export const sampleMindMaps = [
  'What to plan for a holiday on the islands:',
  diagramCodeBlock(`
mindmap
  root((A holiday))
    Where
      Skerry & the outer islands
      The lighthouse
    When
      June
      (After the spring tides)
    Packing
      Warm socks
      Lamp oil
      Sea charts
    Money
      {{Budget: 400}}
      Ferry
`),
  '同一个假期，用中文写：',
  diagramCodeBlock(`
mindmap

  root((海岛假期))
    去哪里
      外岛
      灯塔
    什么时候
      六月
    带什么
      [厚袜子]
      灯油
      海图
    花多少钱
      渡轮
`),
].join('\n\n')
