// The agent works with its hands: in a browser of its own, and on the computer's screen. Both can be watched from a phone.
import type { AgentBrowser } from '../../screen/agentBrowser.ts'
import { FERRIES, LIGHTS } from '../../screen/pages.ts'
import type { Spot } from '../../screen/panel.ts'
import type { Script } from '../script.ts'
import type { Turn } from '../turn.ts'

/**
 * A pointer move is cut into 14 steps of 40 ms, so it takes about 560 ms whatever the distance.
 * The screen script doubles both numbers: 28 steps of 80 ms, about 2.2 s.
 */
const STEPS = 14
const STEP_MS = 40
const KEY_MS = 90

/** Waits while somebody else has the browser in hand. */
async function untilFree(turn: Turn, browser: AgentBrowser): Promise<void> {
  // Polls four times a second and has no time limit of its own. An open dialog holds the agent
  // back even when the controller is already 'agent'.
  while (browser.controller !== 'agent' || browser.dialog) await turn.wait(250)
}

/**
 * Sends input in small timed pieces and checks for control before each piece, not once per action.
 * If somebody takes over in the middle of a word, typing pauses before the next character and
 * later goes on from there.
 */
class Hand {
  /**
   * Only moveTo updates this. Pointer moves by a person aren't recorded here, so the next step
   * continues from where the agent left off.
   */
  private at: Spot = { x: 512, y: 300 }
  private readonly turn: Turn
  private readonly browser: AgentBrowser

  constructor(turn: Turn, browser: AgentBrowser) {
    this.turn = turn
    this.browser = browser
  }

  async moveTo(to: Spot): Promise<void> {
    // The start must be kept apart, because this.at changes on every step. From x 512 to 300, step
    // 7 of 14 gives 512 - 212 * 0.5 = 406.
    const from = this.at
    for (let step = 1; step <= STEPS; step++) {
      await this.free()
      const share = step / STEPS
      this.at = { x: from.x + (to.x - from.x) * share, y: from.y + (to.y - from.y) * share }
      this.browser.move(this.at)
      await this.turn.wait(STEP_MS)
    }
  }

  async click(at: Spot): Promise<void> {
    await this.moveTo(at)
    // Control can change during the last wait of moveTo, so it is checked again. Nothing is
    // awaited between down and up, so the two can't be separated by a takeover.
    await this.free()
    this.browser.down(at)
    this.browser.up(at, 1)
    await this.turn.wait(500)
  }

  async type(text: string): Promise<void> {
    for (const character of text) {
      await this.free()
      this.browser.type(character)
      await this.turn.wait(KEY_MS)
    }
  }

  async press(key: string): Promise<void> {
    await this.free()
    this.browser.press(key, {})
    await this.turn.wait(700)
  }

  async scroll(by: number): Promise<void> {
    // A distance of 240 is sent as six scrolls of 40.
    for (let step = 0; step < 6; step++) {
      await this.free()
      this.browser.scroll(by / 6)
      await this.turn.wait(80)
    }
  }

  private free(): Promise<void> {
    return untilFree(this.turn, this.browser)
  }
}

const use = (turn: Turn, tool: string, input: Record<string, unknown>, output: string) =>
  turn.work({ do: 'use', server: 'tarn', tool, input, output }, 500)

export const operating: Script[] = [
  {
    words: ['ferries', 'in your browser', 'your own browser', '渡轮', '用浏览器'],
    shows: 'looks up a ferry in its own browser, which you can watch and take over',
    async run(turn) {
      const browser = turn.place.workspace.browsers.start(turn.thread.id)
      const hand = new Hand(turn, browser)
      // Opening a page doesn't go through the hand, which does its own checks, so the script has
      // to wait for control here and again before the second page.
      await untilFree(turn, browser)
      browser.open(FERRIES)
      await use(turn, 'browser_open', { url: FERRIES }, 'Ferries tonight')
      await turn.say('The times are on the harbour’s page. I’m looking for boats to North Isle.')
      await hand.click({ x: 300, y: 150 })
      await hand.type('North Isle')
      await hand.press('enter')
      await use(turn, 'browser_run', { actions: ['fill', 'press'] }, 'Ferries to north isle')
      await turn.say('Two boats go there. Now I’ll check whether the island’s light is on.')
      await untilFree(turn, browser)
      browser.open(LIGHTS)
      await use(turn, 'browser_open', { url: LIGHTS }, 'Lights along the coast')
      for (let look = 0; look < 5; look++) {
        await hand.moveTo({ x: 340, y: 124 + (look % 5) * 52 })
        await turn.wait(1200)
      }
      await hand.click({ x: 70, y: 406 })
      for (let look = 0; look < 4; look++) {
        // Alternates 240 and -240, so the four distances add up to zero. Meanwhile the pointer
        // goes through (420, 300), (360, 370), (300, 440) and (240, 510).
        await hand.scroll(look % 2 ? -240 : 240)
        await hand.moveTo({ x: 420 - look * 60, y: 300 + look * 70 })
        await turn.wait(1500)
      }
      await turn.say('The last boat to **North Isle** leaves at 22:15, and the light there is on.')
    },
  },
  {
    words: ['light the lamp', 'on my screen', 'use my computer', '点亮灯塔', '操作电脑'],
    shows: 'switches the lamp on or off on the computer’s screen, if agents are allowed to control it',
    async run(turn) {
      const { screen } = turn.place.workspace
      if (!screen.isOpenToAgents) {
        await turn.say(
          'I can’t control this computer, because control was stopped. Restart the demo with `npm start` to allow it again.',
        )
        return
      }
      await turn.say('I’m opening the harbour controls.')
      const target = { x: 478, y: 172 }
      for (let step = 1; step <= STEPS * 2 && screen.isOpenToAgents; step++) {
        // Pauses while the screen is in somebody's hand. Testing isOpenToAgents as well ends the
        // pause when control is withdrawn, which would otherwise keep the script waiting.
        while (screen.isInHand && screen.isOpenToAgents) await turn.wait(STEP_MS)
        const share = step / (STEPS * 2)
        screen.move({ x: 900 + (target.x - 900) * share, y: 600 + (target.y - 600) * share })
        await turn.wait(STEP_MS * 2)
      }
      // The loop ends either at the target or because control was withdrawn, and this tells the
      // two apart. No await separates the check from switchLamp, so the answer still holds when
      // the lamp is switched.
      if (!screen.isOpenToAgents) {
        await turn.say('Someone else took control, so I stopped.')
        return
      }
      screen.switchLamp()
      await use(turn, 'computer_click', target, 'Clicked')
      await turn.say(`The lighthouse lamp is ${screen.lights.lamp ? 'lit' : 'out'}.`)
    },
  },
]
