// Sample reply with two fishbone diagrams about a late ferry, in English and in Chinese.
import { diagramCodeBlock } from './diagramCodeBlock.ts'

export const sampleFishboneDiagrams = [
  'Why the ferry was late three times this week:',
  diagramCodeBlock(`
ishikawa-beta
    The ferry is late
    People
        No pilot
            Two are ill & one is at sea
        Crew changes at noon
    Weather
        Fog
        Wind nobody expected
            The forecast was old
    Boat
        Cold engine
        The ramp sticks
    Harbour
        Only one berth
`),
  '同样的原因，用中文写：',
  diagramCodeBlock(`
ishikawa

渡轮晚点
  人员
    领航员生病
    中午换班
  天气
    大雾
      预报过时
  船
    发动机太冷
  港口
    只有一个泊位
`),
].join('\n\n')
