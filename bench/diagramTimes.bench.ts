// Gantt charts and git graphs. They are parsed and rendered on the JavaScript thread, and would block the app if that
// took long.
import { render } from '../packages/kiva/src/index.ts'
import { checkLinearTime, highLimits, repeatToLength } from './checkLinearTime'
import { compareSpeed } from './compareSpeed'

/** A history in which the number of branches grows with the number of commits. */
function gitGraphText(count: number): string {
  // Each ten steps open one branch and merge it again. Steps 3 to 6 commit to b3, step 7 merges it
  // into main, and the commits from step 8 on belong to main until b13 opens.
  const lines = ['gitGraph']
  for (let at = 0; at < count; at++) {
    // The branch comes before the commit of the same step, so it has commits of its own when it is
    // merged.
    if (at % 10 === 3) lines.push(`branch b${at}`)
    // Four steps back is where the branch was opened: step 17 merges b13. The merge takes the
    // place of this step's commit.
    if (at % 10 === 7) lines.push('checkout main', `merge b${at - 4} tag: "v${at}"`)
    else lines.push(`commit id: "Read lamp ${at}"`)
  }
  return lines.join('\n')
}

/**
 * Branches double along with commits here, so work that multiplies the two would show up as a
 * ratio near 4.
 */
const [short, long] = [gitGraphText(500), gitGraphText(1000)]
compareSpeed(
  'drawing 1,000 commits against 500',
  () => render(short, highLimits),
  () => render(long, highLimits),
  { maxRatio: 2.3 },
)

checkLinearTime('gitGraph', {
  blanks: repeatToLength(' '),
  'blank lines': repeatToLength(' \n'),
  dots: repeatToLength('a..'),
  'commits with one id': repeatToLength('commit id: "a"\n'),
  // Nothing returns to main, so each branch starts from the one before it.
  branches: length => Array.from({ length: length / 20 }, (_, at) => `branch b${at}\ncommit`).join('\n'),
  'open strings': repeatToLength('commit "'),
})

// The date format belongs to the header, so most entries can use dates directly. Back to front,
// each task waits for one that is defined only on the next line. In the circles, at ^ 1 pairs
// neighbors: t0 waits for t1, and t1 for t0.
checkLinearTime('gantt\ndateFormat YYYY-MM-DD', {
  blanks: repeatToLength(' '),
  colons: repeatToLength('a:1d\n'),
  'tasks back to front': length =>
    Array.from({ length: length / 25 }, (_, at) => `A : t${at}, after t${at + 1}, 1d`).join('\n'),
  'tasks that wait for all others': length => {
    // One task refers to all names, but only a fifth of them are defined afterward: a length of
    // 5,000 gives 500 names and 100 tasks.
    const names = Array.from({ length: length / 10 }, (_, at) => `t${at}`).join(' ')
    return `A : after ${names}, 1d\n${names
      .split(' ')
      .map(name => `A : ${name}, 2024-01-01, 1d`)
      .slice(0, length / 50)
      .join('\n')}`
  },
  'circles of tasks': length =>
    Array.from({ length: length / 25 }, (_, at) => `A : t${at}, after t${at ^ 1}, 1d`).join('\n'),
  markers: length => Array.from({ length: length / 25 }, () => 'A : vert, 2024-01-01, 1d').join('\n'),
  'brackets in the format': length => `dateFormat ${'['.repeat(length)}\nA : 2024-01-01, 1d`,
  'digits for a month': length => `dateFormat MMM\nA : ${'1'.repeat(length)}, 1d`,
})
