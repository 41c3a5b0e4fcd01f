// Sample reply with two Cynefin frameworks, in English and in Chinese.
import { diagramCodeBlock } from './diagramCodeBlock.ts'

/**
 * The first framework puts each item on a line of its own below its domain; the second writes
 * items on the domain's line, two of them for clear. Arrows join domains, not items, and carry a
 * label.
 */
export const sampleCynefinFrameworks = [
  'How the harbour should approach what is on its list:',
  diagramCodeBlock(`
cynefin-beta
title What to do with the harbour’s list
complex
  "Fewer ferries & more guests"
  "A new festival"
complicated
  "The lamp turns too slowly"
clear
  "Refill the oil"
  "Paint the door"
chaotic
  "Fire on a boat"
confusion
  "Odd noises at night"
chaotic --> complex : "put it out"
complicated --> clear : "write it down"
`),
  '中文的例子：',
  diagramCodeBlock(`
cynefin-beta
title 港口的决策
complex "渡轮减少，客人增加"
complicated "灯转得太慢"
clear "加灯油" "刷门"
chaotic "船上起火"
chaotic --> complex : "先灭火"
`),
].join('\n\n')
