/*
 * Turns the `gitGraph` section of the config and the base font size into the complete settings for
 * placing and drawing commits, so that later steps need no defaults of their own.
 */
import type { DiagramConfig } from '../../contract/options.ts'
import { readConfigSection, readConfigValue } from '../../reading/config.ts'

export interface GitGraphSettings {
  showBranches: boolean
  showCommitLabel: boolean
  rotateCommitLabel: boolean
  /** Whether commits are placed by their distance from a common ancestor, instead of one after another. */
  parallelCommits: boolean
  /**
   * Scales with the base size: 16 gives 12 here and 14 for branches.
   */
  commitFontSize: number
  branchFontSize: number
}

export function readGitGraphSettings(config: DiagramConfig, fontSize: number): GitGraphSettings {
  const readFlag = (key: string, fallback: boolean) => {
    const value = readConfigValue(readConfigSection(config, 'gitGraph'), key)
    // Only real booleans count, so the string "false" yields the fallback.
    return typeof value === 'boolean' ? value : fallback
  }
  return {
    showBranches: readFlag('showBranches', true),
    showCommitLabel: readFlag('showCommitLabel', true),
    rotateCommitLabel: readFlag('rotateCommitLabel', true),
    parallelCommits: readFlag('parallelCommits', false),
    commitFontSize: Math.round(0.75 * fontSize),
    branchFontSize: Math.round(0.875 * fontSize),
  }
}
