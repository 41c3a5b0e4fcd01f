// Suggested first messages for a hub. `prompt` is sent exactly as written here.
import type { Language, TextKey } from '@/i18n'
import type { IconName } from '@/ui/icons/Icon'

/**
 * Defines the starter prompts as plain data, which StarterPrompts maps to buttons in the order of
 * the array. The button shows the translated `label`, while the chat receives the `prompt` in the
 * current language.
 */
export interface HubStarterPrompt {
  /**
   * Must be unique: it is the React key, and it tells the tapped button from the others, which are
   * dimmed during sending.
   */
  id: string
  icon: IconName
  label: TextKey
  /**
   * Requires a text for each language, so a new `Language` fails type checking until all prompts
   * have one.
   */
  prompt: Readonly<Record<Language, string>>
}

export const HUB_STARTER_PROMPTS: readonly HubStarterPrompt[] = [
  {
    id: 'recent',
    icon: 'clock',
    label: 'Pick up recent work',
    prompt: {
      en: 'Review recent work and open threads in this project, summarize where things stand, and suggest what to tackle next.',
      zh: '查看这个项目最近的工作和进行中的任务，告诉我当前进展以及接下来应该推进哪一项。',
    },
  },
  {
    id: 'repo',
    icon: 'branch',
    label: 'Add a repo',
    prompt: {
      en: 'Help me link a local repository to this project and check which repositories are available.',
      zh: '帮我把这个项目关联到本地代码仓库，检查目前有哪些可用仓库可以链接。',
    },
  },
  {
    id: 'plan',
    icon: 'tasks',
    label: 'Make a plan',
    prompt: {
      en: 'Based on the project goal and context, outline a clear execution plan before launching worker threads.',
      zh: '结合项目目标和当前上下文，帮我拆解一份清晰可执行的推进计划，再确认需要启动哪些工作线程。',
    },
  },
  {
    id: 'tools',
    icon: 'wrench',
    label: 'Use my tools',
    prompt: {
      en: 'Inspect the tools, skills, and MCP connectors available in this project and show how we can use them.',
      zh: '检查当前项目中可用的工具、技能与 MCP 连接，并说明如何配合它们推进工作。',
    },
  },
]
