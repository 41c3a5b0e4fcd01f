// Sample reply with two state diagrams of an order, in English and in Chinese.
import { diagramCodeBlock } from './diagramCodeBlock.ts'

/**
 * The double dash splits the state for handling into two regions that run side by side, each with
 * its own start. In the first diagram both must finish before the choice named checked, which
 * leads on to Shipped or back to Handling. The Chinese diagram instead has a state with a
 * transition to itself.
 */
export const sampleStateDiagrams = [
  'What happens to an order for a new lamp:',
  diagramCodeBlock(`
stateDiagram-v2
  [*] --> Placed
  Placed --> Handling : paid & confirmed
  Placed --> Cancelled : not paid in 3 days
  state "In the workshop" as Handling {
    [*] --> Packing
    Packing --> Packed
    Packed --> [*]
    --
    [*] --> Billing
    Billing --> [*]
  }
  note right of Handling
    Packing and billing go on
    at the same time
  end note
  state checked <<choice>>
  Handling --> checked : both are done
  checked --> Shipped : complete
  checked --> Handling : something is missing
  Shipped --> [*]
  Cancelled --> [*]
`),
  '同一份订单,用中文:',
  diagramCodeBlock(`
stateDiagram-v2
  [*] --> 已下单
  已下单 --> 处理中 : 付款成功
  已下单 --> 已取消 : 三天未付款
  state 处理中 {
    [*] --> 备货
    备货 --> 打包
    --
    [*] --> 开票
  }
  note left of 处理中 : 备货与开票同时进行
  处理中 --> 已发货 : 交给快递
  已发货 --> 已发货 : 更新物流
  已发货 --> [*]
  已取消 --> [*]
`),
].join('\n\n')
