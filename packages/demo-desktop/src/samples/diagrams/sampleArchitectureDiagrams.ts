// Sample reply with two architecture diagrams of an online shop, in English and in Chinese.
import { diagramCodeBlock } from './diagramCodeBlock.ts'

/**
 * Both diagrams share the same ids and edges, and differ in labels and the title. The data group
 * lies in the shop group, so the database and the pictures are nested two levels deep. Letters
 * beside the colons name sides of a box: browser:B to T:gateway runs from the bottom to the top.
 */
export const sampleArchitectureDiagrams = [
  'Where the lamp shop runs:',
  diagramCodeBlock(`
architecture-beta
  title The lamp shop online
  group shop(cloud)[Lamp shop]
  group data(database)[Orders & stock] in shop
  service browser(internet)[Browser]
  service gateway(server)[Gateway] in shop
  service orders(server)[Orders] in shop
  service db(database)[Database] in data
  service files(disk)[Pictures] in data
  browser:B -[HTTPS]-> T:gateway
  gateway:R --> L:orders
  gateway:B --> T:files
  orders:B -[SQL]-> T:db
`),
  '灯具商店的服务:',
  diagramCodeBlock(`
architecture-beta
  group shop(cloud)[灯具商店]
  group data(database)[数据] in shop
  service browser(internet)[浏览器]
  service gateway(server)[网关] in shop
  service orders(server)[订单服务] in shop
  service db(database)[数据库] in data
  service files(disk)[图片] in data
  browser:B -[请求]-> T:gateway
  gateway:R --> L:orders
  gateway:B --> T:files
  orders:B -[写入]-> T:db
`),
].join('\n\n')
