// Limits how many requests of each class run at once. A permit that becomes free goes directly to the first request in
// the queue.
import type { Clock, Stop } from '../clock'
import { type RequestClass, WS_REQUEST_CLASS_LIMITS } from './concurrentRequestLimits'
import type { RequestPriority } from './desktopRpcLink'
import { connectionClosedError, type TarnRpcError, tooManyRequestsError } from './requestErrors'

interface PermitWaiter {
  priority: RequestPriority
  grant(): void
  cancel(failure: TarnRpcError): void
}

interface RequestLane {
  /**
   * Number of permits held. It falls only when a permit is returned while nobody waits, so a queue
   * exists only while the class is at its limit.
   */
  active: number
  waiters: PermitWaiter[]
}

export class RequestLimiter {
  private closed = false
  private readonly lanes = new Map<RequestClass, RequestLane>()
  private readonly clock: Clock

  constructor(clock: Clock) {
    this.clock = clock
  }

  /**
   * `timeoutMs` limits only the wait for a permit, not the task itself.
   */
  async withClassPermit<Result>(
    requestClass: RequestClass,
    priority: RequestPriority,
    timeoutMs: number,
    task: () => Promise<Result>,
  ): Promise<Result> {
    // Stays outside the `try`, because a request that got no permit has none to return.
    const release = await this.acquirePermit(requestClass, priority, timeoutMs)
    try {
      // Without `await`, the permit would be returned as soon as the task had started.
      return await task()
    } finally {
      release()
    }
  }

  /** Rejects all requests that wait for a permit, now or later, because the link is gone. */
  rejectWaitingRequests(): void {
    // Stays set, so later calls fail at once. Tasks that already run keep their permits and return
    // them as usual.
    this.closed = true
    for (const lane of this.lanes.values()) {
      for (const waiter of lane.waiters.splice(0)) waiter.cancel(connectionClosedError())
    }
  }

  private acquirePermit(
    requestClass: RequestClass,
    priority: RequestPriority,
    timeoutMs: number,
  ): Promise<Stop> {
    if (this.closed) return Promise.reject(connectionClosedError())
    const lane = this.laneFor(requestClass)
    const release = () => {
      const next = lane.waiters.shift()
      // The count stays the same when a permit is handed over. With a limit of 2, 2 active and 1
      // waiter, the first release leaves 2 active and the second leaves 1.
      if (next) next.grant()
      else lane.active--
    }
    if (lane.active < WS_REQUEST_CLASS_LIMITS[requestClass]) {
      lane.active++
      return Promise.resolve(release)
    }
    return new Promise((resolve, reject) => {
      const stopTimer = this.clock.after(timeoutMs, () => {
        // A waiter left in the queue would later be granted a permit that nobody returns, because
        // its promise is already rejected.
        lane.waiters = lane.waiters.filter(each => each !== waiter)
        reject(tooManyRequestsError())
      })
      const waiter: PermitWaiter = {
        priority,
        grant() {
          stopTimer()
          resolve(release)
        },
        cancel(failure) {
          stopTimer()
          reject(failure)
        },
      }
      enqueue(lane.waiters, waiter)
    })
  }

  private laneFor(requestClass: RequestClass): RequestLane {
    const existing = this.lanes.get(requestClass)
    if (existing) return existing
    const lane: RequestLane = { active: 0, waiters: [] }
    this.lanes.set(requestClass, lane)
    return lane
  }
}

/**
 * Keeps all other requests ahead of the background ones, in order of arrival within each group.
 */
function enqueue(waiters: PermitWaiter[], waiter: PermitWaiter): void {
  const firstBackground = waiters.findIndex(each => each.priority === 'background')
  if (waiter.priority === 'background' || firstBackground < 0) waiters.push(waiter)
  else waiters.splice(firstBackground, 0, waiter)
}
