// Sample reply with two use case diagrams of a shop, in English and in Chinese.
import { diagramCodeBlock } from './diagramCodeBlock.ts'

/**
 * The include edge has no target after its arrow; the label names it, so order includes pay. The
 * limits are a JSON node with nested values, joined to order by an edge like any other node. In
 * the Chinese diagram the ids stay Latin and the labels carry the Chinese, so the edges need no
 * translation.
 */
export const sampleUseCaseDiagrams = [
  'Who does what in the lamp shop:',
  diagramCodeBlock(`
usecase-beta
  direction TD
  actor Customer
  actor Clerk("Shop clerk") <<staff>>
  systemBoundary Shop["The lamp shop"]
    browse("Browse & compare lamps")
    order("Order a lamp")
    pay("Pay")
    stock["Keep the stock"]
  end
  Customer --> browse
  Customer --> order
  Clerk -- every night --> stock
  order ..> : include pay
  json limits@{ "currency": "EUR", "most": { "lamps": 12, "bulbs": 200 }, "ships": ["boat", "cart"] }
  limits --> order
  note for order "Paid before it leaves the shop"
`),
  '灯具商店的用例:',
  diagramCodeBlock(`
usecase-beta
  actor customer("顾客")
  actor clerk("店员")
  systemBoundary shop["灯具商店"]
    browse("浏览与比较")
    order("下单")
    pay("付款")
    stock["管理库存"]
  end
  customer --> browse
  customer --> order
  clerk -- 每晚 --> stock
  order ..> : include pay
  json limits@{ "币种": "人民币", "上限": { "灯具": 12, "灯泡": 200 } }
  limits --> order
`),
].join('\n\n')
