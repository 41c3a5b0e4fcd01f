// Icon for the state of a chat in a hub, a project whose coordinator directs other agents.
import type { ReactNode } from 'react'
import { Circle, Path, Svg } from '@/platform/svg'
import type { HubThreadState } from '@/tarn/hubs/hubProjects'
import { type Palette, useColors } from '@/ui/theme/theme'

interface ProjectStatusIconProps {
  state: HubThreadState
  size?: number
}

export function ProjectStatusIcon({ state, size = 15 }: ProjectStatusIconProps) {
  // A state that the table doesn't know at run time is drawn as idle instead of crashing. Checking
  // own keys also keeps inherited names such as 'toString' from being found.
  const draw = Object.hasOwn(DRAW_BY_STATE, state) ? DRAW_BY_STATE[state] : DRAW_BY_STATE.idle
  return (
    <Svg aria-hidden width={size} height={size} viewBox="0 0 16 16" fill="none">
      {draw(useColors())}
    </Svg>
  )
}

const ROUND = { strokeLinecap: 'round', strokeLinejoin: 'round' } as const
/**
 * With a stroke of 1.6 the ring reaches 6.8 from the centre, which stays inside the 16-unit view
 * box.
 */
const RING = { cx: 8, cy: 8, r: 6 }

const drawPullRequest = (stroke: string) => (
  <>
    <Circle cx={5} cy={4.5} r={1.75} stroke={stroke} strokeWidth={1.5} />
    <Circle cx={5} cy={11.5} r={1.75} stroke={stroke} strokeWidth={1.5} />
    <Circle cx={11.5} cy={11.5} r={1.75} stroke={stroke} strokeWidth={1.5} />
    <Path d="M5 6.25v3.5M6.75 4.5H9.5A2 2 0 0 1 11.5 6.5v3.25" stroke={stroke} strokeWidth={1.5} {...ROUND} />
  </>
)

/**
 * The Record type makes the compiler demand a drawing for each state. The component above can use
 * this table because it reads it only when it renders, after the module has loaded.
 */
const DRAW_BY_STATE: Record<HubThreadState, (colors: Palette) => ReactNode> = {
  waiting: ({ warning }) => (
    <>
      <Circle {...RING} stroke={warning} strokeWidth={1.6} />
      <Circle cx={8} cy={8} r={2.2} fill={warning} />
    </>
  ),
  // The arc covers a sixth of the ring, from the top (8, 2) to about (13.2, 5). Its path repeats
  // the radius 6, so it must change with RING, and it comes second to lie on top.
  working: ({ hairline, accent }) => (
    <>
      <Circle {...RING} stroke={hairline} strokeWidth={1.6} />
      <Path d="M8 2a6 6 0 0 1 5.2 3" stroke={accent} strokeWidth={1.8} {...ROUND} />
    </>
  ),
  // Review and landing share one shape and differ only in colour.
  review: ({ accent }) => drawPullRequest(accent),
  landing: ({ success }) => drawPullRequest(success),
  resolved: ({ muted }) => (
    <>
      <Circle {...RING} stroke={muted} strokeWidth={1.5} />
      <Path d="M5.4 8.2l1.8 1.8 3.5-3.8" stroke={muted} strokeWidth={1.5} {...ROUND} />
    </>
  ),
  idle: ({ inkHint }) => (
    <Circle cx={8} cy={8} r={5.5} stroke={inkHint} strokeWidth={1.4} strokeDasharray="2.5 2.5" />
  ),
}
