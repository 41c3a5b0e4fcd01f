// The agents on this computer: which are ready, which models they offer, and how much of their usage limits is used. An
// "instance" is an agent with one account, because users can sign in to the same agent with several accounts.
import type { Clock } from '../clock.ts'
import { type AgentProvider, sampleAgentProviders } from '../samples/providers.ts'
import type { ApiEndpoints } from '../service/endpoints.ts'
import { asJsonObjectOrEmpty, readOptionalTextField, readTextField } from '../service/fields.ts'
import type { DesktopSettingsStore } from './settings.ts'

/**
 * Describes the sample agents to the phone, combined with the desktop settings and the clock.
 * `statuses` is the common source for the catalog, the refresh, the stream and callers of this
 * function, so they all agree on which agents are ready. Model lists and usage reports are built
 * separately from the same samples. Nothing is cached: a changed setting takes effect with the
 * next call.
 */
const MINUTES_BY_WINDOW = { '5h': 300, daily: 1440, weekly: 10_080 }

export function providerEndpoints(
  settings: DesktopSettingsStore,
  clock: Clock,
): ApiEndpoints & { statuses(): unknown[] } {
  // Fixed once, so that reset times stay on the same grid however often they are requested.
  const startedAt = clock.now()
  // Returns the first reset after the current time. With a first reset after 60 minutes and a
  // window of 300, the result is minute 60 at minute 30, and minute 660 at minute 400. Exactly at
  // minute 60, it is already minute 360.
  const nextReset = (resetsInMinutes: number, windowMinutes: number) => {
    const firstReset = startedAt + resetsInMinutes * 60_000
    const windowMs = windowMinutes * 60_000
    const resetCount = Math.floor((clock.now() - firstReset) / windowMs) + 1
    return new Date(firstReset + resetCount * windowMs).toISOString()
  }
  // Only an explicit false disables an agent, so missing settings leave it enabled. The setting
  // belongs to the provider and thus applies to all its accounts.
  const isDisabled = ({ provider }: AgentProvider) =>
    asJsonObjectOrEmpty(asJsonObjectOrEmpty(settings.current.providers)[provider]).enabled === false

  const statuses = () =>
    sampleAgentProviders.map(instance => {
      const { models: _, usage: __, ...status } = instance
      // Being disabled hides the real readiness, so a disabled agent that also needs a sign-in has
      // the `authStatus` "unknown".
      const readiness = isDisabled(instance) ? { state: 'error', reason: 'disabled' } : instance.readiness
      const isReady = readiness.state === 'ready'
      return {
        ...status,
        enabled: !isDisabled(instance),
        readiness,
        status: isReady ? 'ready' : 'error',
        available: isReady,
        authStatus:
          readiness.state === 'needsLogin' ? 'unauthenticated' : isReady ? 'authenticated' : 'unknown',
      }
    })

  const modelCatalogOf = (instance: AgentProvider) => {
    const { provider, instanceId, models, readiness } = instance
    const source = readiness.state === 'notInstalled' ? 'not-installed' : 'runtime'
    // The first model is the default. An agent without models gets no `defaultModel` field.
    const defaultModel = models[0]?.slug
    return {
      provider,
      instanceId,
      models,
      source,
      cached: true,
      stale: false,
      ...(defaultModel && { defaultModel }),
    }
  }

  const usageReport = (instance: AgentProvider) => {
    const { provider, instanceId, readiness } = instance
    // Samples store resets as minutes from the start, which the phone gets as absolute times. An
    // agent without usage data has an empty list of limits.
    const { limits = [], ...report } = instance.usage ?? {}
    return {
      provider,
      providerInstanceId: instanceId,
      status: readiness.state === 'needsLogin' ? 'needs-auth' : 'ok',
      ...report,
      limits: limits.map(({ resetsInMinutes, ...limit }) => ({
        ...limit,
        resetsAt: nextReset(resetsInMinutes, MINUTES_BY_WINDOW[limit.windowId]),
      })),
      usageLines: [],
      updatedAt: new Date(clock.now()).toISOString(),
    }
  }

  return {
    statuses,
    requests: {
      'provider.getCatalogSnapshot': () => ({
        providers: statuses(),
        modelsByInstance: Object.fromEntries(
          sampleAgentProviders.map(each => [each.instanceId, modelCatalogOf(each)]),
        ),
      }),
      'provider.listModels'(payload) {
        const provider = readTextField(payload, 'provider')
        // Without an instance id, the instance that has the same id as its provider is meant.
        const instanceId = readOptionalTextField(payload, 'instanceId') ?? provider
        const instance = sampleAgentProviders.find(
          each => each.provider === provider && each.instanceId === instanceId,
        )
        return instance ? modelCatalogOf(instance) : { models: [], source: 'not-installed' }
      },
      'provider.prewarmRuntime': () => ({}),
      'server.refreshProviders': () => ({ providers: statuses() }),
      'server.listProviderUsage'(payload) {
        const provider = readOptionalTextField(payload, 'provider')
        // Agents that need a sign-in stay in the list, with the status "needs-auth".
        return sampleAgentProviders
          .filter(each => each.readiness.state !== 'notInstalled' && !isDisabled(each))
          .filter(each => !provider || each.provider === provider)
          .map(usageReport)
      },
    },
    streams: {
      'server.subscribeProviderStatuses'(_, subscriber) {
        subscriber.send({ providers: statuses() })
        return settings.subscribe(change => {
          // Other settings don't affect the statuses. A change to the providers sends the full
          // list again.
          if (change.providers) subscriber.send({ providers: statuses() })
        })
      },
    },
  }
}
