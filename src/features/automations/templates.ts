// Ready-made scheduled tasks to start from.
import type { PerLanguage } from '@/i18n'
import type { IconName } from '@/ui/icons/Icon'

/**
 * Each template pairs texts for its card with the prompt and schedule of the task it starts.
 * Nothing derives one field from another: the times in `scheduleMeta`, and sometimes in `summary`,
 * are typed by hand, so a changed `schedule` needs both texts checked in both languages. An entry
 * without `preferGuidedChat` is complete enough to fill a form, while one with it still lacks
 * something only the user can name, such as the webpage to watch.
 */
export interface TaskTemplate {
  /**
   * Must stay unique within the list. It is independent of the visible title:
   * `competitor-price-watch` is shown as "Website & price change watch", so rewording a title
   * needs no new id.
   */
  id: string
  /**
   * May repeat, unlike the id: `heartBeat` stands for both the health check and the error watch,
   * so an icon can't identify a template.
   */
  icon: IconName
  /** Opens a chat instead of the form, because the user first has to say what the task should watch. */
  preferGuidedChat?: true
  title: PerLanguage
  /**
   * Some summaries name the rhythm themselves, such as "every Thursday" for the weekend plans or
   * "daily" for the price alert. They become false if only `schedule` and `scheduleMeta` are
   * changed.
   */
  summary: PerLanguage
  /** Describes the schedule on the template's card. */
  scheduleMeta: PerLanguage
  /**
   * The instruction for the agent, which has to make sense without further input unless
   * `preferGuidedChat` is set. Its time span should fit the schedule: the health check runs daily
   * and looks back 24 hours, so a weekly run would leave six days unchecked. The languages aren't
   * literal translations: the Chinese error watch also requires a certain word in the issue title,
   * so a change in behavior has to be made in each text separately.
   */
  prompt: PerLanguage
  /**
   * `timeOfDay` is a zero-padded 24-hour time without a time zone, so '17:00' is the card's 5:00
   * PM. `dayOfWeek` counts Monday as 1, which makes 4 Thursday and 5 Friday. The type doesn't tie
   * it to `kind`, so the compiler accepts a weekly schedule without a day; the weekly entries
   * below each set it.
   */
  schedule: { kind: 'daily' | 'weekdays' | 'weekly'; timeOfDay: string; dayOfWeek?: number }
}

/**
 * `readonly` blocks adding, removing or reordering entries, but not writing to the fields of one,
 * so copy a template before changing it. The two guided entries come last. Their cards name an
 * event instead of a time, and their prompts ask for checks every 5 or 30 minutes, yet they carry
 * a daily 09:00 schedule because the type requires one.
 */
export const SCHEDULED_TASK_TEMPLATES: readonly TaskTemplate[] = [
  {
    id: 'daily-briefing',
    icon: 'sunrise',
    title: { en: 'Briefing', zh: '每日简报' },
    summary: {
      en: 'Summary of your calendar, emails, and messages.',
      zh: '汇总今日日程、重要邮件与待办事项的晨间简报。',
    },
    scheduleMeta: { en: 'Weekdays at 7:18 AM', zh: '工作日 07:18' },
    prompt: {
      en: "Generate a morning briefing covering today's schedule, important unread emails, messages requiring a response, and priority action items.",
      zh: '为我生成今日晨间简报，按优先级整理：1. 今日日程与会议重点；2. 需要处理的未读邮件；3. 待回复的重要消息与待办事项。',
    },
    schedule: { kind: 'weekdays', timeOfDay: '07:18' },
  },
  {
    id: 'email-triage',
    icon: 'mailbox',
    title: { en: 'Email triage', zh: '邮件分拣' },
    summary: {
      en: 'Categorize and prioritize your inbox, with draft responses for urgent items.',
      zh: '梳理收件箱优先级，为紧急邮件准备好回复草稿。',
    },
    scheduleMeta: { en: 'Weekdays at 7:52 AM', zh: '工作日 07:52' },
    prompt: {
      en: 'Review my inbox, categorize unread emails by urgency, highlight items that need attention today, and prepare concise draft replies.',
      zh: '检查我的收件箱，按紧急程度分类未读邮件，标出需要尽快回复的事项，并为最紧急的邮件起草简明回复。',
    },
    schedule: { kind: 'weekdays', timeOfDay: '07:52' },
  },
  {
    id: 'system-health-check',
    icon: 'heartBeat',
    title: { en: 'System health check', zh: '系统健康检查' },
    summary: {
      en: 'Monitor infrastructure and services for errors, outages, and performance issues.',
      zh: '巡检项目服务日志、报错信息与性能异常指标。',
    },
    scheduleMeta: { en: 'Daily at 7:47 AM', zh: '每天 07:47' },
    prompt: {
      en: 'Inspect services and project logs for errors, outages, or performance regressions in the last 24 hours and report key findings.',
      zh: '巡检当前项目与服务状态，排查最近 24 小时内的异常日志、失败任务或性能退化，并输出简明的健康报告。',
    },
    schedule: { kind: 'daily', timeOfDay: '07:47' },
  },
  {
    id: 'pr-review-digest',
    icon: 'branch',
    title: { en: 'PR review digest', zh: 'PR 评审摘要' },
    summary: {
      en: 'Overview of open PRs, review status, and what needs attention.',
      zh: '汇总待评审的拉取请求、CI 状态与阻塞项。',
    },
    scheduleMeta: { en: 'Weekdays at 7:49 AM', zh: '工作日 07:49' },
    prompt: {
      en: 'Summarize open pull requests, review statuses, CI checks, and highlight PRs waiting on my review or ready to merge.',
      zh: '查看当前仓库所有打开的拉取请求，汇总评审进度、CI 检查结果以及需要我今天确认或合并的 PR。',
    },
    schedule: { kind: 'weekdays', timeOfDay: '07:49' },
  },
  {
    id: 'dependency-security-check',
    icon: 'shieldCheck',
    title: { en: 'Dependency security check', zh: '依赖安全检查' },
    summary: {
      en: 'Scan for outdated packages, security patches, and breaking changes.',
      zh: '扫描过时依赖包、已知安全漏洞与可安全升级项。',
    },
    scheduleMeta: { en: 'Every Monday at 9:16 AM', zh: '每周一 09:16' },
    prompt: {
      en: 'Scan project dependencies for security advisories and outdated packages, separating safe patch/minor updates from breaking upgrades.',
      zh: '检查项目依赖的安全公告和版本更新，列出存在风险或可安全升级的依赖，并给出升级建议。',
    },
    schedule: { kind: 'weekly', dayOfWeek: 1, timeOfDay: '09:16' },
  },
  {
    id: 'release-notes-drafter',
    icon: 'note',
    title: { en: 'Release notes drafter', zh: '发布说明草稿' },
    summary: {
      en: 'Draft user-facing release notes from recent main branch merges.',
      zh: '整理本周主分支合并内容，自动生成面向用户的更新说明。',
    },
    scheduleMeta: { en: 'Every Friday at 5:00 PM', zh: '每周五 17:00' },
    prompt: {
      en: 'Summarize recent changes merged to main into clear user-facing release notes grouped by features, improvements, and fixes.',
      zh: '总结本周合并到主分支的重要功能与修复，按新功能、体验优化、问题修复整理一份清晰的中文发布说明草稿。',
    },
    schedule: { kind: 'weekly', dayOfWeek: 5, timeOfDay: '17:00' },
  },
  {
    id: 'price-alert',
    icon: 'tag',
    title: { en: 'Price alert', zh: '价格提醒' },
    summary: {
      en: 'Check tracked product prices daily and notify me when they drop.',
      zh: '每天跟踪关注商品的价格变动，降价时及时提醒我。',
    },
    scheduleMeta: { en: 'Daily at 9:00 AM', zh: '每天 09:00' },
    prompt: {
      en: 'Check current prices for my tracked items and notify me with a clear comparison whenever a price drops.',
      zh: '检查我关注清单中的商品当前价格与优惠信息；如果出现降价或达到目标价位，立即整理对比并提醒我。',
    },
    schedule: { kind: 'daily', timeOfDay: '09:00' },
  },
  {
    id: 'weekend-local-plans',
    icon: 'calendarSparkle',
    title: { en: 'Weekend local plans', zh: '周末本地活动安排' },
    summary: {
      en: 'Recommend local weekend events and activities every Thursday.',
      zh: '每周四整理值得参加的本地展览、演出与周末出行灵感。',
    },
    scheduleMeta: { en: 'Every Thursday at 6:00 PM', zh: '每周四 18:00' },
    prompt: {
      en: 'Find 3 to 5 interesting local weekend events, exhibitions, or outdoor ideas with times, locations, and weather notes.',
      zh: '结合本周末的天气与本地生活资讯，为我精选 3 到 5 个值得参加的本地活动、展览或休闲去处，并附上时间与地点。',
    },
    schedule: { kind: 'weekly', dayOfWeek: 4, timeOfDay: '18:00' },
  },
  {
    id: 'project-error-watch',
    icon: 'heartBeat',
    preferGuidedChat: true,
    title: { en: 'Live project error watch', zh: '项目报错实时盯盘' },
    summary: {
      en: 'Watch repository issues and crash reports and alert immediately when real regressions appear.',
      zh: '紧盯仓库新提交的问题与故障线索，确认影响核心功能时马上通知。',
    },
    scheduleMeta: { en: 'When new errors appear', zh: '发现异常立即提醒' },
    prompt: {
      en: 'Watch this repository every 5 minutes and only notify me when new crash or urgent error reports appear.',
      zh: '帮我盯紧项目报错：每 5 分钟检查一次仓库动态，只有标题包含「报错」且确实涉及线上崩溃或核心功能异常时才通知我。',
    },
    schedule: { kind: 'daily', timeOfDay: '09:00' },
  },
  {
    id: 'competitor-price-watch',
    icon: 'globe',
    preferGuidedChat: true,
    title: { en: 'Website & price change watch', zh: '网页变动与调价提醒' },
    summary: {
      en: 'Track a webpage or pricing page and summarize meaningful changes whenever they happen.',
      zh: '持续关注指定网页或定价页，一旦出现调价或重要更新就整理对比并通知。',
    },
    scheduleMeta: { en: 'When the page changes', zh: '内容有变动时提醒' },
    prompt: {
      en: 'Check a webpage every 30 minutes and summarize any price adjustments or major updates.',
      zh: '帮我关注指定网页变动：每 30 分钟检查一次网页内容，发现价格调整或重要功能更新时整理重点并提醒我。',
    },
    schedule: { kind: 'daily', timeOfDay: '09:00' },
  },
]
