// Sample reply with two entity relationship diagrams of a shop's database, in English and in Chinese.
import { diagramCodeBlock } from './diagramCodeBlock.ts'

/**
 * The marks at the line ends give the numbers: a customer has zero or more orders, and an order
 * has one or more lines. LINE has a key of two columns, order_id and lamp_id, so a lamp appears at
 * most once in an order.
 */
export const sampleErDiagrams = [
  'The lamp shop’s tables:',
  diagramCodeBlock(`
erDiagram
  CUSTOMER ||--o{ ORDER : places
  ORDER ||--|{ LINE : "is made of"
  CUSTOMER {
    int id PK
    varchar(80) name
    varchar(120) email UK "Where the receipt & the keys go"
  }
  ORDER {
    int id PK
    int customer_id FK
    date ordered_on
    decimal(10,2) total "With tax"
  }
  LINE {
    int order_id PK, FK
    int lamp_id PK, FK "Of the catalogue"
    int amount
  }
`),
  '同样的三张表,用中文:',
  diagramCodeBlock(`
erDiagram
  客户 ||--o{ 订单 : 下单
  订单 ||--|{ 订单明细 : 包含
  客户 {
    int 编号 PK "自增"
    varchar(80) 姓名
    varchar(20) 手机号 UK "用于登录"
  }
  订单 {
    int 编号 PK
    int 客户编号 FK
    datetime 下单时间
  }
  订单明细 {
    int 订单编号 PK, FK
    int 灯具编号 PK, FK "见商品目录"
    int 数量
  }
`),
].join('\n\n')
