// Scripts in which the agent uses its own browser or the computer's screen. The user can watch both on the phone.
import type { AgentBrowser } from '../../screen/agentBrowser.ts'
import { FERRIES_PAGE_URL, LIGHTHOUSES_PAGE_URL } from '../../screen/demoWebPages.ts'
import type { Point } from '../../screen/scrollableWidgetPanel.ts'
import type { AgentTurn } from '../agentTurn.ts'
import type { ScriptedReply } from '../scriptedReply.ts'

/**
 * Moves take the same time at any distance, 14 * 40 = 560 ms, so longer ones look faster. The
 * screen script derives its slower movement from the same two constants.
 */
const MOUSE_STEPS = 14
const STEP_MS = 40
const KEY_DELAY_MS = 90

/** Waits while the user controls the browser or a dialog is open. */
async function untilAgentHasControl(turn: AgentTurn, browser: AgentBrowser): Promise<void> {
  // Both conditions are read afresh every 250 ms. After a dialog closes or control returns, the
  // agent may therefore take up to a quarter of a second to go on.
  while (browser.controller !== 'agent' || browser.dialog) await turn.wait(250)
}

/** Uses an agent's browser as slowly as a person would, and pauses while the user controls the browser. */
class BrowserOperator {
  /**
   * Carries over from one action to the next, so each movement starts where the previous one
   * ended. It follows only the agent's own moves, not the user's.
   */
  private position: Point = { x: 512, y: 300 }
  private readonly turn: AgentTurn
  private readonly browser: AgentBrowser

  constructor(turn: AgentTurn, browser: AgentBrowser) {
    this.turn = turn
    this.browser = browser
  }

  async moveTo(to: Point): Promise<void> {
    // The path is a straight line from this fixed start. Measuring from this.position instead
    // would shift the start on every step. At the last step share is exactly 1, so the pointer
    // lands on the target.
    const from = this.position
    for (let step = 1; step <= MOUSE_STEPS; step++) {
      await this.untilAgentHasControl()
      const share = step / MOUSE_STEPS
      this.position = { x: from.x + (to.x - from.x) * share, y: from.y + (to.y - from.y) * share }
      this.browser.mouseMove(this.position)
      await this.turn.wait(STEP_MS)
    }
  }

  async click(at: Point): Promise<void> {
    await this.moveTo(at)
    // The user may take over during the final wait of moveTo. After this check, press and release
    // follow without an await, so the user can't take over with the button held down.
    await this.untilAgentHasControl()
    this.browser.mouseDown(at)
    this.browser.mouseUp(at, 1)
    await this.turn.wait(500)
  }

  async type(text: string): Promise<void> {
    // Iterates by code point, so a character stored as a surrogate pair is typed whole.
    for (const character of text) {
      await this.untilAgentHasControl()
      this.browser.typeText(character)
      await this.turn.wait(KEY_DELAY_MS)
    }
  }

  async press(key: string): Promise<void> {
    await this.untilAgentHasControl()
    this.browser.pressKey(key, {})
    await this.turn.wait(700)
  }

  async scroll(by: number): Promise<void> {
    // Splitting the distance lets the user interrupt a scroll: 240 becomes six parts of 40, with a
    // check for control before each.
    for (let step = 0; step < 6; step++) {
      await this.untilAgentHasControl()
      this.browser.scroll(by / 6)
      await this.turn.wait(80)
    }
  }

  /**
   * The bare name inside refers to the function of the module, not to this method, so it doesn't
   * call itself.
   */
  private untilAgentHasControl(): Promise<void> {
    return untilAgentHasControl(this.turn, this.browser)
  }
}

/**
 * Records the call but doesn't operate anything. Each script drives the browser or screen itself
 * and uses this to show the matching tool.
 */
const simulateTarnTool = (turn: AgentTurn, tool: string, input: Record<string, unknown>, output: string) =>
  turn.simulateToolCall({ do: 'use', server: 'tarn', tool, input, output }, 500)

export const scriptedRepliesThatUseComputer: ScriptedReply[] = [
  {
    triggers: ['ferries', 'in your browser', 'your own browser', '渡轮', '用浏览器'],
    description: 'looks up a ferry in its own browser, which you can watch and take over',
    async run(turn) {
      // The browser is looked up by thread, so the tabs opened here belong to this conversation's
      // browser.
      const browser = turn.dependencies.workspace.browsers.getOrCreate(turn.thread.id)
      const operator = new BrowserOperator(turn, browser)
      // openTab is called on the browser directly, without the operator's checks, so each call
      // needs its own wait for control.
      await untilAgentHasControl(turn, browser)
      browser.openTab(FERRIES_PAGE_URL)
      await simulateTarnTool(turn, 'browser_open', { url: FERRIES_PAGE_URL }, 'Ferries tonight')
      await turn.streamMessage('The times are on the harbour’s page. I’m looking for boats to North Isle.')
      await operator.click({ x: 300, y: 150 })
      await operator.type('North Isle')
      await operator.press('enter')
      await simulateTarnTool(turn, 'browser_run', { actions: ['fill', 'press'] }, 'Ferries to north isle')
      await turn.streamMessage('Two boats go there. Now I’ll check whether the island’s light is on.')
      await untilAgentHasControl(turn, browser)
      browser.openTab(LIGHTHOUSES_PAGE_URL)
      await simulateTarnTool(turn, 'browser_open', { url: LIGHTHOUSES_PAGE_URL }, 'Lights along the coast')
      for (let step = 0; step < 5; step++) {
        // Moves down the page in rows 52 pixels apart, with y at 124, 176, 228, 280 and 332, and
        // rests 1.2 s at each.
        await operator.moveTo({ x: 340, y: 124 + (step % 5) * 52 })
        await turn.wait(1200)
      }
      await operator.click({ x: 70, y: 406 })
      for (let step = 0; step < 4; step++) {
        await operator.scroll(step % 2 ? -240 : 240)
        await operator.moveTo({ x: 420 - step * 60, y: 300 + step * 70 })
        await turn.wait(1500)
      }
      await turn.streamMessage('The last boat to **North Isle** leaves at 23:00, and the light there is on.')
    },
  },
  {
    triggers: ['light the lamp', 'on my screen', 'use my computer', '点亮灯塔', '操作电脑'],
    description: 'switches the lamp on or off on the computer’s screen, if agents are allowed to control it',
    async run(turn) {
      const { screen } = turn.dependencies.workspace
      // Checked before anything is said or moved. Permission can also be withdrawn later, so the
      // loop and the code after it test it again.
      if (!screen.areAgentsAllowed) {
        await turn.streamMessage(
          'I can’t control this computer, because control was stopped. Restart the demo with `npm start` to allow it again.',
        )
        return
      }
      await turn.streamMessage('I’m opening the harbour controls.')
      const target = { x: 478, y: 172 }
      // Twice the steps at twice the delay give about 2.2 s, plus any time the user is active.
      // Halfway, at step 14 of 28, the pointer is at (689, 386).
      for (let step = 1; step <= MOUSE_STEPS * 2 && screen.areAgentsAllowed; step++) {
        // Waits without advancing step, so the movement resumes where it paused. The second
        // condition ends the wait if agents lose permission.
        while (screen.isUserActive && screen.areAgentsAllowed) await turn.wait(STEP_MS)
        const share = step / (MOUSE_STEPS * 2)
        screen.mouseMove({ x: 900 + (target.x - 900) * share, y: 600 + (target.y - 600) * share })
        await turn.wait(STEP_MS * 2)
      }
      if (!screen.areAgentsAllowed) {
        await turn.streamMessage('Someone else took control, so I stopped.')
        return
      }
      // The lamp is toggled by this call and not by the pointer, so the position of target matters
      // only for what the user sees. No await lies between the last permission check and this
      // line.
      screen.toggleWallpaperLamp()
      await simulateTarnTool(turn, 'computer_click', target, 'Clicked')
      // Reads the state after the toggle, so the reply fits whether the lamp was on or off before.
      await turn.streamMessage(`The lighthouse lamp is ${screen.wallpaper.lamp ? 'lit' : 'out'}.`)
    },
  },
]
