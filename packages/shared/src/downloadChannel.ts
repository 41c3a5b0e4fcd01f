// Decides whether a user is in mainland China, and which of the two download channels to use.
import { type AccessLane, TARN_ACCESS_LANE_SPECS } from './accessLanes.ts'

export { TARN_MANAGED_PROVIDER_INSTANCE_IDS } from './managedInstances.ts'

type DownloadChannel = 'cn-mirror' | 'official'

export const TARN_MAINLAND_CHINA_TIME_ZONES: readonly string[] = [
  'Asia/Shanghai',
  'Asia/Chongqing',
  'Asia/Chungking',
  'Asia/Harbin',
  'Asia/Urumqi',
  'Asia/Kashgar',
  'PRC',
]

export function resolveTarnDownloadChannel(location: {
  lane: AccessLane | null
  timeZone: string
}): DownloadChannel {
  const isMainland = location.lane
    ? TARN_ACCESS_LANE_SPECS[location.lane].realm === 'cn'
    : TARN_MAINLAND_CHINA_TIME_ZONES.includes(location.timeZone)
  return isMainland ? 'cn-mirror' : 'official'
}
