// The computer's own screen: pictures are fetched one after the other, and input goes out as requests.
import { t } from '@/i18n'
import { plainFailure } from '@/i18n/failures/plainFailure'
import type { Clock, Stop } from '../../clock'
import type { CheckedLink } from '../../link/ask'
import { deliveryAfter, UPDATE_TARN } from '../../link/failures'
import {
  type ComputerState,
  type ComputerStatus,
  computerState,
  type Screenshot,
} from '../../methods/computerRecords'
import type { Command } from '../../methods/vocabulary'
import * as commands from '../computerCommands'
import {
  DEFAULT_CAPTURE_RECT,
  isOffMainDisplay,
  mapDesktopPoint,
  nextDesktopPollDelayMs,
  type RemotePoint,
  resolveDesktopCaptureRect,
} from '../control/geometry'
import { INPUT_FRESHNESS_MAX_MS, type RemoteInputEvent } from '../control/inputEvents'
import { sendDesktopText } from '../control/sendText'
import { viewOnly } from './remoteView'
import type { Reach, Stage, Surface } from './surface'

/** Pictures are large: on a line of their own they hold up no chat, and no click. */
interface PictureLine extends Pick<CheckedLink, 'ask'> {
  /** The phone slept, or has another network. */
  wake(): void
  close(): void
}

/**
 * Longer than `PICTURE_OLD_MS`, so a slow request first marks the view stale at 4 seconds and may
 * still deliver its picture until 10.
 */
const PICTURE_LIMIT_MS = 10_000
/** Until the next one is there: whoever points at an older picture hits something else. */
const PICTURE_OLD_MS = 4000
/** What the computer may take for each character that it types. */
const TYPING_MS = 20
/**
 * Used both for the drag that is sent and for the time allowed for its answer; the two have to
 * agree.
 */
const DEFAULT_DRAG_MS = 250
/** Somebody may just be turning on at the computer what is missing here. */
const LOOK_AGAIN_MS = 3000

/**
 * Watching runs in rounds. `setReach` starts one as soon as the computer is connected and the
 * phone is in front: the status is asked first, then come the window list and a loop in which each
 * answered picture schedules the next request. A status that blocks the screen or forbids input
 * sets a second timer, which asks for the status again.
 */
export class DesktopSurface implements Surface {
  /** What the latest picture shows of the desktop. */
  private capture = DEFAULT_CAPTURE_RECT
  /**
   * Failed tries in a row. They set the delay before the next try, and a picture or a new start of
   * watching brings them back to 0.
   */
  private failures = 0
  private stopTimer: Stop = () => {}
  /**
   * Kept apart from `stopTimer`, because `rest` must not end it: while the screen is blocked no
   * pictures are asked for, and this timer is what notices that it can be shown again.
   */
  private stopLooking: Stop = () => {}
  /** Rises whenever watching begins anew or ends. What was asked in an earlier round is answered too late. */
  private round = 0
  private reach: Reach = { connected: false, inFront: true }
  private readonly stage: Stage
  private readonly clock: Clock
  private readonly command: Command
  private readonly openLine: () => PictureLine
  private line: PictureLine | null = null

  constructor(stage: Stage, clock: Clock, command: Command, openLine: () => PictureLine) {
    this.stage = stage
    this.clock = clock
    this.command = command
    this.openLine = openLine
  }

  /** The user may have changed something at the computer meanwhile, so that everything is asked again. */
  setReach(reach: Reach): void {
    // Only the two together count. If the connection is lost while the phone is not in front,
    // nothing could be watched before or after, so the new reach is just stored.
    const couldWatch = this.reach.connected && this.reach.inFront
    const canWatch = reach.connected && reach.inFront
    this.reach = reach
    if (canWatch === couldWatch) return
    this.rest()
    this.stopLooking()
    if (!canWatch) {
      this.stage.outdate()
      return
    }
    // The line is opened when watching first becomes possible and is kept from then on. It has to
    // exist before `begin`, since `pull` uses it without checking.
    if (this.line) this.line.wake()
    else this.line = this.openLine()
    this.failures = 0
    // Read after `rest` has raised it, so that this start belongs to the new round.
    void this.begin(this.round)
  }

  newWay(): void {
    this.line?.wake()
  }

  selectWindow(selectedWindowId: string | null): void {
    if (this.stage.facts.selectedWindowId === selectedWindowId) return
    this.stage.update({ selectedWindowId })
    // The choice is stored all the same, and the next `pull` reads it from the facts.
    if (this.stage.facts.desktopBlockedText || !this.reach.connected || !this.reach.inFront) return
    // A picture of the window chosen before may still be on its way; the new round discards it.
    this.rest()
    void this.pull(this.round)
  }

  async refreshWindows(): Promise<void> {
    const { round } = this
    // Without an answer the known list stays as it is.
    const answer = await commands.listComputerWindows(this.command).catch(() => null)
    if (!answer || round !== this.round) return
    this.stage.update({ windows: answer.windows })
    const { selectedWindowId } = this.stage.facts
    // It was closed at the computer.
    if (selectedWindowId && !answer.windows.some(({ id }) => id === selectedWindowId)) this.selectWindow(null)
  }

  async ask(): Promise<void> {
    const { round } = this
    // A failure is passed on to the caller: `lookAgain` plans another look, and `pull` counts a
    // failed try.
    const status = await commands.getComputerStatus(this.command)
    if (round !== this.round) return
    // Has to be read before `take` overwrites it. Pictures start here only when a block has just
    // ended; otherwise a second loop would run beside the one in progress.
    const wasBlocked = this.stage.facts.desktopBlockedText !== null
    this.take(status)
    if (wasBlocked && !this.stage.facts.desktopBlockedText) void this.watch(round)
  }

  /** The computer has no such request: whoever operates its screen has it in hand. */
  async takeControl(): Promise<boolean> {
    return true
  }

  callBack(): void {}

  releaseControl(): void {}

  close(): void {
    this.rest()
    this.stopLooking()
    this.line?.close()
  }

  // ---- Watching

  private rest(): void {
    // Requests on their way are not aborted. Whoever awaits them compares its own round with this
    // one and drops the answer.
    this.round++
    this.stopTimer()
  }

  private async begin(round: number): Promise<void> {
    try {
      const status = await commands.getComputerStatus(this.command)
      if (round !== this.round) return
      this.take(status)
    } catch {
      // Nobody said that the screen can't be shown.
      if (round === this.round) this.failed(() => this.begin(round))
      return
    }
    // If the screen is blocked, `take` has already ended this round and planned another look, and
    // `ask` begins watching later.
    if (!this.stage.facts.desktopBlockedText) await this.watch(round)
  }

  private watch(round: number): Promise<void> {
    void this.refreshWindows()
    return this.pull(round)
  }

  private lookAgain(): void {
    this.stopLooking()
    // An answered look plans the next one itself, through `take`, if it is still needed. The catch
    // covers the look that got no answer.
    this.stopLooking = this.clock.after(LOOK_AGAIN_MS, () => this.ask().catch(() => this.lookAgain()))
  }

  private take(status: ComputerStatus): void {
    const canInputToDesktop = isWell(status) && status.capabilities.input
    const desktopBlockedText = desktopUnavailableNotice(status)
    this.stage.update({ canInputToDesktop, desktopBlockedText })
    if (desktopBlockedText) this.block()
    else if (!canInputToDesktop && this.stage.lease.snapshot().canSendInput) {
      // Pictures go on in this case; only the input ends.
      this.stage.lease.handBack()
      this.stage.showToast(viewOnly())
    }
    // Looking ends once the screen can be shown and also takes input. With pictures but no input,
    // the status is asked again after 3 seconds.
    if (canInputToDesktop && !desktopBlockedText) this.stopLooking()
    else this.lookAgain()
  }

  private block(): void {
    this.rest()
    this.stage.showFrame(null)
    // Why it ended stands in place of the picture.
    this.stage.lease.handBack()
  }

  private async pull(round: number): Promise<void> {
    const { selectedWindowId: windowId } = this.stage.facts
    const wanted = { includeScreenshot: true, ...(windowId && { windowId }) }
    // Counted from the request, not from the arrival of the last picture, and stopped below
    // however the request ends.
    const stopAging = this.clock.after(PICTURE_OLD_MS, () => {
      if (round === this.round) this.stage.update({ desktopStale: true })
    })
    try {
      const state = await this.line!.ask('computer.getState', wanted, computerState, {
        timeoutMs: PICTURE_LIMIT_MS,
      })
      if (round !== this.round) return
      if (state.screenshot?.bytesBase64) {
        this.failures = 0
        this.show(state, state.screenshot)
        // Planned only after the answer, so that a slow line doesn't pile up requests.
        this.later(() => this.pull(round))
        return
      }
      // Why there is no picture, the status tells.
      await this.ask()
    } catch {
      // The next try may find it again.
    } finally {
      stopAging()
    }
    // `ask` may have blocked the screen meanwhile, which raises the round. Trying again would then
    // bring the loop back behind the notice.
    if (round !== this.round) return
    this.failed(() => this.pull(round))
    // The window may have been closed. If it is missing from the new list, `refreshWindows`
    // returns to the whole screen.
    if (windowId) void this.refreshWindows()
  }

  private show(state: ComputerState, { mimeType, bytesBase64 }: Screenshot): void {
    const { stage } = this
    const { windows } = state
    // Input is mapped through this rectangle, so it has to change together with the picture that
    // people point at.
    this.capture = resolveDesktopCaptureRect(state)
    const { width, height } = this.capture
    const { remoteSize, selectedWindowId } = stage.facts
    const isSameSize = remoteSize.width === width && remoteSize.height === height
    // A changed selection starts a new round, so the selected window is still the one that was
    // asked for. The window list is taken over only from a picture of the whole screen, and not if
    // it is empty.
    stage.update({
      picturedWindowId: selectedWindowId,
      ...(!isSameSize && { remoteSize: { width, height } }),
      ...(!selectedWindowId && windows.length > 0 && { windows }),
    })
    // The type comes from the computer and goes into the URI, so anything but a plain image type
    // is replaced: "image/jpeg" stays, "image/jpeg;x=1" becomes "image/png".
    const type = /^image\/[\w.+-]+$/.test(mimeType) ? mimeType : 'image/png'
    stage.showFrame(`data:${type};base64,${bytesBase64}`)
  }

  private failed(again: () => void): void {
    // Raised before `later`, which works out the delay from it.
    this.failures++
    this.stage.update({ desktopStale: true })
    this.later(again)
  }

  private later(next: () => void): void {
    this.stopTimer()
    this.stopTimer = this.clock.after(nextDesktopPollDelayMs(this.failures), next)
  }

  // ---- Operating

  async dispatch(event: RemoteInputEvent, isWanted: () => boolean): Promise<void> {
    if (event.kind === 'text') return this.type(event, isWanted)
    // A drag has two places and is refused if either is off the main display. A key has none and
    // passes.
    const places = 'from' in event ? [event.from, event.to] : 'point' in event ? [event.point] : []
    if (places.some(place => isOffMainDisplay(place, this.capture))) {
      this.stage.showToast(
        t('This part of the screen can’t be controlled from a phone. Move the window to the main display.'),
      )
      return
    }
    // The computer needs this time before it can answer: a drag without a duration gets 250 ms on
    // top of the usual limit, a click nothing.
    const { durationMs = DEFAULT_DRAG_MS } = event.kind === 'drag' ? event : { durationMs: 0 }
    await this.inTime(this.send(event), durationMs)
  }

  /** A computer that doesn't answer may still do what it was asked, once it can: nothing more is sent to it. */
  private async inTime(done: Promise<unknown>, takesMs = 0): Promise<void> {
    const { pulse, showToast } = this.stage
    await pulse.follow(done, INPUT_FRESHNESS_MAX_MS + takesMs)
    // Not awaited, since the refusal may arrive after the limit. Other failures show no message
    // here.
    done.catch(async failure => {
      if (deliveryAfter(failure) !== 'refused') return
      showToast(plainFailure(failure))
      // What the user may do here was changed at the computer.
      await pulse.check()
    })
  }

  private send(event: Exclude<RemoteInputEvent, { kind: 'text' }>): Promise<unknown> {
    const { command, capture } = this
    const at = (point: RemotePoint) => mapDesktopPoint(point, capture)
    const click = (point: RemotePoint, button: string, count: number) => {
      const { x, y } = at(point)
      return commands.sendComputerClick(command, x, y, button, count)
    }
    switch (event.kind) {
      case 'move': {
        const { x, y } = at(event.point)
        return commands.sendComputerMoveCursor(command, x, y)
      }
      case 'click':
        return click(event.point, event.button, 1)
      case 'doubleClick':
        return click(event.point, 'left', 2)
      case 'rightClick':
        return click(event.point, 'right', 1)
      case 'drag': {
        const { durationMs = DEFAULT_DRAG_MS } = event
        return commands.sendComputerDrag(command, at(event.from), at(event.to), durationMs)
      }
      case 'scroll': {
        const { x, y } = at(event.point)
        // Only the place is mapped to the desktop; the distances go out as they came.
        return commands.sendComputerScroll(command, x, y, event.dx, event.dy)
      }
      case 'key':
        return commands.sendComputerKey(command, event.key, event.modifiers)
    }
  }

  private async type(typed: { backspaces: number; text: string }, isWanted: () => boolean): Promise<void> {
    const { command } = this
    const keyboard = {
      // Long text may take longer: 50 characters add 1000 ms to the limit, a single key 20 ms.
      type: (text: string) => this.typed(commands.sendComputerTypeText(command, text), text.length),
      press: (key: string, modifiers?: readonly string[]) =>
        this.typed(commands.sendComputerKey(command, key, modifiers), 1),
    }
    const typing = await sendDesktopText(typed, keyboard, isWanted)
    if (typing === 'failed') this.stage.showToast(t('Could not send text to your computer.'))
  }

  private async typed(done: Promise<unknown>, characters: number): Promise<void> {
    await this.stage.pulse.follow(done, INPUT_FRESHNESS_MAX_MS + characters * TYPING_MS)
    // Passes a failure on to `sendDesktopText`, even if it comes after the limit.
    await done
  }
}

/**
 * Decides about input only. Whether pictures can be shown is up to `desktopUnavailableNotice`, so
 * a computer can be watched without being operated.
 */
function isWell({ availability, health }: ComputerStatus): boolean {
  return availability.kind === 'available' && health.status !== 'unavailable'
}

/**
 * A function, so that the text is translated when it is needed and not when the module loads.
 */
const notEnabled = () =>
  t(
    'Screen control is not enabled on your computer yet. Open Tarn on your computer → Settings → Computer use to turn it on.',
  )

/**
 * Null means that the screen can be shown. The availability is looked at first; the capture
 * permission matters only if none of the named obstacles applies.
 */
function desktopUnavailableNotice({ availability, health }: ComputerStatus): string | null {
  switch (availability.kind) {
    case 'unsupported-platform':
      return t('This computer does not support remote screen control.')
    case 'outdated':
      return t(UPDATE_TARN)
    case 'permission-required':
    case 'backend-unavailable':
      return notEnabled()
    default:
      return health.captureAvailable
        ? null
        : t('Tarn needs screen capture permission on your computer to show the screen.')
  }
}
