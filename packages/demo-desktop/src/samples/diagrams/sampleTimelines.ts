// Sample reply with two timelines of a lighthouse, in English and in Chinese.
import { diagramCodeBlock } from './diagramCodeBlock.ts'

export const sampleTimelines = [
  'The history of the lighthouse since its first lamp:',
  diagramCodeBlock(`
timeline
  title 170 years of light
  section By hand
    1850 : First oil lamp
    1902 : Electric light : A second keeper
  section By machine
    1987 : The last keeper leaves
    2024 : Cameras & sensors : Seen from the phone
`),
  '灯塔大事记：',
  diagramCodeBlock(`
timeline
  title 灯塔大事记
  section 人工时期
    1850 年 : 第一盏油灯
    1902 年 : 改用电灯 : 增加一名守护员
  section 自动时期
    1987 年 : 最后一位守护员离开
    2024 年 : 安装摄像头与传感器 : 手机随时查看
`),
].join('\n\n')
