// Long, predefined prompts for starting work in a project. Chats show a short name instead. To recognize a prompt, its
// text here must be exactly the one that was sent.
import type { Language } from '@/i18n'

interface StarterPrompt {
  id: string
  label: Record<Language, string>
  prompt: Record<Language, string>
}

const STARTER_PROMPTS: readonly StarterPrompt[] = [
  {
    id: 'pick-up',
    label: { en: 'Show me recent work I can pick up', zh: '看看最近有什么我可以接手的工作' },
    prompt: {
      en: 'Read my recent sessions, then suggest up to three things you could start for me next, beginning with work I left unfinished. Favor work you can take all the way to a pull request I can merge, and include the repositories it needs.',
      zh: '查看我最近的对话，然后建议接下来可以启动的最多三件事，优先从我还没完成的工作开始。优先选择能够推进到可合并 PR 的工作，并列出所需的仓库。',
    },
  },
  {
    id: 'make-plan',
    label: { en: 'Help me make a plan for this project', zh: '帮我为这个项目制定计划' },
    prompt: {
      en: 'Help me work out a plan for this project. Ask me what I’m trying to accomplish and what I already have to work from. Then draft a short plan of two to four threads and start the first one when I say go.',
      zh: '帮我为这个项目制定一个计划。先问我想达成什么目标，以及手头已经有哪些条件。然后起草一个包含两到四个对话的简短计划，等我说开始时就启动第一个。',
    },
  },
  {
    id: 'use-tools',
    label: { en: 'Show me what you can do with my tools', zh: '展示一下你能用我的工具做什么' },
    prompt: {
      en: 'Show me what you can do with what I’ve connected. List what you can reach, offer three ways to start, and ask me which one I want.',
      zh: '展示一下你能用我已经连接的工具做些什么。列出你可以访问的内容，给出三种开始方式，并问我想选哪一种。',
    },
  },
]

export interface StarterPromptMatch {
  id: string
  shortLabel: string
  fullPrompt: string
}

/** The short name is in the language of the app, even if the prompt was sent in the other language. */
export function matchProjectStarterPrompt(
  text: string,
  language: Language = 'en',
): StarterPromptMatch | null {
  const trimmed = text.trim()
  const found = STARTER_PROMPTS.find(({ prompt }) => prompt.en === trimmed || prompt.zh === trimmed)
  return found ? { id: found.id, shortLabel: found.label[language], fullPrompt: text } : null
}
