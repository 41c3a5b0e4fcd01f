// Measures the time from a key press to the frame that shows its effect, with the browser's own event timing.
import type { Page } from '@playwright/test'

export const FRAME_MS = 1000 / 60

export async function recordKeyLatencies(page: Page): Promise<void> {
  await page.evaluate(() => {
    const keyLatencies: number[] = []
    Object.assign(window, { keyLatencies })
    const options: PerformanceObserverInit & { durationThreshold: number } = {
      type: 'event',
      durationThreshold: 16,
    }
    new PerformanceObserver(list => {
      for (const { name, duration } of list.getEntries()) if (name === 'keydown') keyLatencies.push(duration)
    }).observe(options)
  })
}

/** Returns the latency of each key press since `recordKeyLatencies`, in milliseconds. */
export const readKeyLatencies = (page: Page): Promise<number[]> =>
  page.evaluate(() => (window as unknown as { keyLatencies: number[] }).keyLatencies)
