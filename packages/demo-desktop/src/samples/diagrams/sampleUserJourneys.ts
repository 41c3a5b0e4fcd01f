// Sample reply with two user journeys of a customer, in English and in Chinese.
import { diagramCodeBlock } from './diagramCodeBlock.ts'

/**
 * Each task has a score and then its actors, separated by commas. The scores run from 1, for
 * waiting, to 5, for the arrival, and are the same in both languages, so both journeys rise and
 * fall alike.
 */
export const sampleUserJourneys = [
  'A day in the life of a customer who needs a new lamp:',
  diagramCodeBlock(`
journey
  title A new lamp in one day
  section Choosing
    Read about lamps: 4: Customer
    Ask for advice: 5: Customer, Keeper
  section Buying
    Fill in the form: 2: Customer
    Wait for an answer: 1: Customer
    Pay & confirm: 3: Customer, Office
  section At home
    Lamp arrives: 5: Customer, Courier
`),
  '同一天，用中文：',
  diagramCodeBlock(`
journey
  title 买一盏新灯的一天
  section 挑选
    了解各种灯具: 4: 顾客
    咨询守护员: 5: 顾客, 守护员
  section 购买
    填写订单: 2: 顾客
    等待答复: 1: 顾客
    付款确认: 3: 顾客, 办公室
  section 到家
    收到新灯: 5: 顾客, 快递员
`),
].join('\n\n')
