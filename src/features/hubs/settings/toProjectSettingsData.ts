// What the settings of a hub show of it, as its chat and its overview know it.
import type { HubOverview } from '@/tarn/methods/projectHubs'
import { asRecord } from '@/tarn/tools/payloadValues'
import type { HubGeneralSettings } from './useGeneralForm'

type OverviewFields = Pick<
  HubOverview,
  'coordinatorThreadId' | 'saidAt' | 'pausedAt' | 'archivedAt' | 'availableProjects' | 'contextUsage'
>

export interface ProjectSettingsData extends HubGeneralSettings, OverviewFields {
  hubId: string
}

/** Null as long as it isn't known how the hub is set: what it may do is never guessed. */
export function toProjectSettingsData(
  hubId: string,
  overview: HubOverview | null,
): ProjectSettingsData | null {
  if (!overview || overview.fault) return null
  const { name, coordinatorIcon, coordinatorColor, config } = overview
  const { coordinatorThreadId, saidAt, pausedAt, archivedAt, availableProjects, contextUsage } = overview
  const { runtimeMode } = asRecord(config?.workerRouting)
  return {
    hubId,
    name,
    coordinatorIcon,
    coordinatorColor,
    goal: config?.goal ?? '',
    runtimeMode: runtimeMode === 'full-access' ? runtimeMode : 'approval-required',
    continueOnUsageLimitReset: asRecord(config?.limits).continueOnUsageLimitReset === true,
    coordinatorThreadId,
    saidAt,
    pausedAt,
    archivedAt,
    availableProjects,
    contextUsage,
  }
}
