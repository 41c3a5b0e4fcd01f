// Sample reply with two event models of ferry tickets, in English and in Chinese.
import { diagramCodeBlock } from './diagramCodeBlock.ts'

/**
 * Other blocks refer to frames by number: gwt 02 belongs to ReserveSeat and note 03 to Refunded,
 * so renumbering frames means changing these as well. SeatReserved takes its data from the block
 * named seat, through the double brackets.
 */
export const sampleEventModelingDiagrams = [
  'How somebody buys a ferry ticket, from the first screen to the boat:',
  diagramCodeBlock(`
eventmodeling
title Buying a ferry ticket
tf 01 ui Timetable
tf 02 cmd ReserveSeat { ferry: 12, seats: 2 }
tf 03 evt SeatReserved [[seat]]
tf 04 rmo OpenPayments
tf 05 pcr Payments
tf 06 cmd TakePayment
tf 07 evt TicketPaid

data seat {
  ferry: "灯塔 12"
  until: "18:00"
}
gwt 02
  given evt TimetablePublished
  when cmd ReserveSeat
  then evt SeatReserved
`),
  '名字只能用字母，标题、数据和说明可以用中文：',
  diagramCodeBlock(`
eventmodeling
title 退票
tf 01 ui Tickets "我的船票"
tf 02 cmd Refund "退票"
tf 03 evt Refunded "已退款"
note 03 {
  开船后不能退票
}
`),
].join('\n\n')
