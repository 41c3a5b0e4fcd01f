// Extracts the data for a hub's settings from its overview.
import type { HubOverview } from '@/tarn/methods/projectHubMethods'
import { recordOrEmpty } from '@/tarn/tools/payloadValues'
import type { HubGeneralSettings } from './useHubGeneralSettingsForm'

type OverviewFields = Pick<
  HubOverview,
  'coordinatorThreadId' | 'saidAt' | 'pausedAt' | 'archivedAt' | 'availableProjects' | 'contextUsage'
>

export interface ProjectSettingsData extends HubGeneralSettings, OverviewFields {
  hubId: string
}

/** Returns null until the hub's configuration is known, because the settings must never show guessed permissions. */
export function toProjectSettingsData(
  hubId: string,
  overview: HubOverview | null,
): ProjectSettingsData | null {
  if (!overview || overview.fault) return null
  const { name, coordinatorIcon, coordinatorColor, config } = overview
  const { coordinatorThreadId, saidAt, pausedAt, archivedAt, availableProjects, contextUsage } = overview
  const { runtimeMode } = recordOrEmpty(config?.workerRouting)
  return {
    hubId,
    name,
    coordinatorIcon,
    coordinatorColor,
    goal: config?.goal ?? '',
    runtimeMode: runtimeMode === 'full-access' ? runtimeMode : 'approval-required',
    continueOnUsageLimitReset: recordOrEmpty(config?.limits).continueOnUsageLimitReset === true,
    coordinatorThreadId,
    saidAt,
    pausedAt,
    archivedAt,
    availableProjects,
    contextUsage,
  }
}
