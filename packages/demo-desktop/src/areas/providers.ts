// The agents of this computer: which are ready, what they offer, and how much of their limits is used.
import type { Clock } from '../clock.ts'
import { type ProviderInstance, providerInstances } from '../samples/providers.ts'
import type { Area } from '../service/area.ts'
import { fieldsOf, optionalText, text } from '../service/fields.ts'
import type { Settings } from './settings.ts'

export function providersArea(settings: Settings, clock: Clock): Area & { statuses(): unknown[] } {
  const isOff = ({ provider }: ProviderInstance) =>
    fieldsOf(fieldsOf(settings.now.providers)[provider]).enabled === false

  const statuses = () =>
    providerInstances.map(instance => {
      const { models: _, usage: __, ...status } = instance
      const readiness = isOff(instance) ? { state: 'error', reason: 'disabled' } : instance.readiness
      const signedIn = readiness.state === 'ready'
      return {
        ...status,
        enabled: !isOff(instance),
        readiness,
        status: signedIn ? 'ready' : 'error',
        available: signedIn,
        authStatus:
          readiness.state === 'needsLogin' ? 'unauthenticated' : signedIn ? 'authenticated' : 'unknown',
      }
    })

  const modelsOf = (instance: ProviderInstance) => {
    const { provider, instanceId, models, readiness } = instance
    const source = readiness.state === 'notInstalled' ? 'not-installed' : 'runtime'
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

  const usage = (instance: ProviderInstance) => {
    const { provider, instanceId, readiness } = instance
    const { limits = [], ...report } = instance.usage ?? {}
    const now = clock.now()
    return {
      provider,
      providerInstanceId: instanceId,
      status: readiness.state === 'needsLogin' ? 'needs-auth' : 'ok',
      ...report,
      limits: limits.map(({ resetsInMinutes, ...limit }) => ({
        ...limit,
        resetsAt: new Date(now + resetsInMinutes * 60_000).toISOString(),
      })),
      usageLines: [],
      updatedAt: new Date(now).toISOString(),
    }
  }

  return {
    statuses,
    requests: {
      'provider.getCatalogSnapshot': () => ({
        providers: statuses(),
        modelsByInstance: Object.fromEntries(
          providerInstances.map(each => [each.instanceId, modelsOf(each)]),
        ),
      }),
      'provider.listModels'(payload) {
        const provider = text(payload, 'provider')
        const wanted = optionalText(payload, 'instanceId') ?? provider
        const instance = providerInstances.find(
          each => each.provider === provider && each.instanceId === wanted,
        )
        return instance ? modelsOf(instance) : { models: [], source: 'not-installed' }
      },
      'provider.prewarmRuntime': () => ({}),
      'server.refreshProviders': () => ({ providers: statuses() }),
      'server.listProviderUsage'(payload) {
        const provider = optionalText(payload, 'provider')
        return providerInstances
          .filter(each => each.readiness.state !== 'notInstalled' && !isOff(each))
          .filter(each => !provider || each.provider === provider)
          .map(usage)
      },
    },
    streams: {
      'server.subscribeProviderStatuses'(_, subscriber) {
        subscriber.send({ providers: statuses() })
        return settings.follow(change => {
          if (change.providers) subscriber.send({ providers: statuses() })
        })
      },
    },
  }
}
