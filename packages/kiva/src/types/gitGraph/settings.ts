import type { DiagramConfig } from '../../contract/options.ts'
import { configSection, configValue } from '../../reading/config.ts'

export interface GitGraphSettings {
  showBranches: boolean
  showCommitLabel: boolean
  rotateCommitLabel: boolean
  /** Commits stand as far from a common ancestor as they are commits away, not in the order of their making. */
  parallelCommits: boolean
  commitSize: number
  branchSize: number
}

export function readSettings(config: DiagramConfig, fontSize: number): GitGraphSettings {
  const flag = (key: string, fallback: boolean) => {
    const value = configValue(configSection(config, 'gitGraph'), key)
    return typeof value === 'boolean' ? value : fallback
  }
  return {
    showBranches: flag('showBranches', true),
    showCommitLabel: flag('showCommitLabel', true),
    rotateCommitLabel: flag('rotateCommitLabel', true),
    parallelCommits: flag('parallelCommits', false),
    commitSize: Math.round(0.75 * fontSize),
    branchSize: Math.round(0.875 * fontSize),
  }
}
