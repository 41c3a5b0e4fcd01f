// Sample reply with two Gantt charts. Their dates are relative to today, so that the charts show the marker for the
// current day.
import { diagramCodeBlock } from './diagramCodeBlock.ts'

/**
 * The first task of each chart, and the marker for the ships, get a date from dateIn. The other
 * tasks start after an earlier task, so a whole plan moves along with today.
 */
export function createSampleGanttCharts(today: Date): string {
  const dateIn = (later: number) => {
    // Date carries a day outside the month over into its neighbours. With 10 March 2026 and -16,
    // the day is -6, which gives 22 February.
    const date = new Date(today.getFullYear(), today.getMonth(), today.getDate() + later)
    // Months count from 0 in Date, and the padding keeps two digits, as the dateFormat of the
    // charts asks for.
    const [month, dayOfMonth] = [date.getMonth() + 1, date.getDate()].map(part =>
      String(part).padStart(2, '0'),
    )
    return `${date.getFullYear()}-${month}-${dayOfMonth}`
  }
  return [
    'The plan for the new lamp. Nobody works at weekends:',
    diagramCodeBlock(`
gantt
  title New lamp for the north tower
  dateFormat YYYY-MM-DD
  axisFormat %d %b
  excludes weekends
  section Planning
  Measure & order      :done, order, ${dateIn(-16)}, 4d
  Review with harbour  :done, review, after order, 5d
  section Building
  Take down old lamp   :active, down, after review, 5d
  Foundation           :crit, base, after down, 6d
  Mount the new lamp   :mount, after base, 5d
  Lamp is lit          :milestone, lit, after mount, 0d
  section Handing over
  Train the keepers    :train, after base, 8d
  Ships are told       :vert, told, ${dateIn(21)}, 0d
`),
    '同样的计划，用中文写：',
    diagramCodeBlock(`
gantt
  title 北塔新灯安装计划
  dateFormat YYYY-MM-DD
  axisFormat %m月%d日
  excludes weekends
  section 准备
  测量与订购   :done, a1, ${dateIn(-12)}, 4d
  方案评审     :active, a2, after a1, 6d
  section 施工
  拆除旧灯     :b1, after a2, 3d
  基础加固     :crit, b2, after b1, 6d
  安装新灯     :b3, after b2, 4d
  点亮         :milestone, after b3, 0d
  section 交接
  培训守护员   :after b2, 5d
`),
  ].join('\n\n')
}
