// Sample reply with two block diagrams of a shop, in English and in Chinese.
import { diagramCodeBlock } from './diagramCodeBlock.ts'

/**
 * The widths fill the three columns row by row: the shop takes 3, then web, api and db take 1
 * each, then send takes 2 and ship 1. A changed width moves the blocks after it. One edge ends at
 * send, a block with blocks inside.
 */
export const sampleBlockDiagrams = [
  'How an order moves through the lamp shop:',
  diagramCodeBlock(`
block-beta
  columns 3
  shop["The lamp shop"]:3
  web["Web shop"] api["Orders & stock"] db[("Database")]
  block:send["Dispatch"]:2
    pack["Pack"] label["Label"]
  end
  ship(["Courier"])
  web -- "asks" --> api
  api -- "reads" --> db
  api -- "writes" --> db
  api --> send
  send == "hands over" ==> ship
  classDef busy fill:#1f4e79,stroke:#163a5a,color:#fff
  class api busy
`),
  '订单如何流转:',
  diagramCodeBlock(`
block-beta
  columns 3
  shop["灯具商店"]:3
  web["网店"] api["订单与库存"] db[("数据库")]
  block:send["发货"]:2
    pack["打包"] label["贴标签"]
  end
  ship(["快递"])
  web -- "查询" --> api
  api -- "读取" --> db
  api -- "写入" --> db
  api --> send
  send == "交付" ==> ship
`),
].join('\n\n')
