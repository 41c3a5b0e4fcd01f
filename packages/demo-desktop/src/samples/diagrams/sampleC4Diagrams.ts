// Sample reply with three C4 diagrams of a bank: the system context in English and in Chinese, and the containers.
import { diagramCodeBlock } from './diagramCodeBlock.ts'

/**
 * Relations name elements by their alias, the first argument, so renaming an alias means changing
 * its Rel, BiRel and UpdateElementStyle lines too. The dollar signs stay plain text in these
 * template strings because no opening brace follows them. With two shapes in a row, the five
 * systems of the first bank fill rows of 2, 2 and 1, and the four of the Chinese one fill two
 * rows. Customers stand outside the boundary, and so does the card network, which BiRel joins to
 * the bank in both directions.
 */
export const sampleC4Diagrams = [
  'Who uses the bank, and what it relies on:',
  diagramCodeBlock(`
C4Context
  title System context of the internet bank
  Person(customer, "Customer", "Has one or more accounts")
  System_Ext(cards, "Card network", "Authorises payments")
  Enterprise_Boundary(bank, "Lighthouse Bank") {
    System(web, "Internet bank", "Shows accounts & makes payments")
    System(mail, "Mail", "Sends letters")
    SystemDb(core, "Core banking", "Customers, accounts and transactions")
    System(risk, "Risk", "Scores each payment")
    SystemDb(archive, "Archive", "Ten years of statements")
  }
  Rel(customer, web, "Looks at accounts", "HTTPS")
  BiRel(web, cards, "Checks cards")
  Rel(web, mail, "Asks to write")
  Rel(web, core, "Reads and books", "JSON")
  Rel(web, archive, "Files statements")
  Rel(core, risk, "Asks")
  UpdateLayoutConfig($c4ShapeInRow="2", $c4BoundaryInRow="1")
`),
  'What runs inside the internet bank:',
  diagramCodeBlock(`
C4Container
  title Containers of the internet bank
  Person(customer, "Customer", "Has one or more accounts")
  System_Boundary(bank, "Internet bank") {
    Container(app, "Mobile app", "React Native", "Accounts and payments on the go")
    Container(api, "API", "Go", "Everything the apps may do")
    ContainerQueue(events, "Events", "Kafka", "Payments that were made")
    ContainerDb(db, "Database", "PostgreSQL", "Users, sign-ins and payments")
    Container(audit, "Audit", "Python", "Compares all payments at night")
  }
  Rel(customer, app, "Uses")
  Rel(app, api, "Calls", "JSON/HTTPS")
  Rel(api, db, "Reads and writes", "SQL")
  Rel(api, events, "Publishes")
  Rel(events, audit, "Feeds")
  Rel(audit, db, "Reads", "SQL")
  UpdateElementStyle(db, $bgColor="#1f4e79", $borderColor="#1f4e79")
  UpdateLayoutConfig($c4ShapeInRow="2", $c4BoundaryInRow="1")
`),
  '网上银行的系统上下文:',
  diagramCodeBlock(`
C4Context
  title 网上银行的系统上下文
  Person(user, "客户", "拥有一个或多个账户")
  System_Ext(cards, "银行卡网络", "授权银行卡付款")
  Enterprise_Boundary(bank, "灯塔银行") {
    System(web, "网上银行", "查看余额、转账和付款")
    System(mail, "邮件系统", "向客户发送通知")
    SystemDb(core, "核心系统", "保存客户、账户和交易")
    SystemQueue(events, "事件", "已完成的付款")
  }
  Rel(user, web, "查看账户", "HTTPS")
  BiRel(web, cards, "核对银行卡")
  Rel(web, mail, "请求发信")
  Rel(web, core, "读取和记账", "JSON")
  Rel(core, events, "发布")
  UpdateLayoutConfig($c4ShapeInRow="2", $c4BoundaryInRow="1")
`),
].join('\n\n')
