// Charts as agents write them: numbers of a harbour and its lighthouse.
import { fence } from './fence.ts'

export const charts = [
  'Where this year’s money for the lighthouse goes:',
  fence(`
%%{init: {"themeVariables": {"pie1": "#1f3a5f", "pie2": "#ffd54f"}}}%%
pie showData title 灯塔预算 2026
  "Oil & wicks" : 420
  "Keeper 守灯人" : 380
  "Glass" : 130
  "Boat" : 90
  "Paint" : 45
  "Biscuits" : 12
`),
].join('\n\n')
