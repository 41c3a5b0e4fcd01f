// The text of a service's skill, and the sections that several skills share.
export interface SkillDescriptionAndBody {
  /** Tells agents when to use the skill, in Chinese and English. */
  description: string
  body: string
}

export const PRESENTING_RESULTS_SECTION = `## 呈现结果

地点卡片、路线步骤、比价、订单确认这类适合做成卡片、列表或表格的结果，放进一个语言标记为 \`openui\` 的代码块，按钮直接打开服务方的 App 或网页。只有一两条信息时，直接用文字回答。`

/** Troubleshooting section for services that work through a connector. */
export const connectorTroubleshootingSection = (name: string) => `## 遇到问题

- 工具提示需要重新连接时，请用户到 Tarn 的插件页，或「设置 → 连接器」里重新连接${name}。
- 工具提示只有用中国大陆手机号登录 Tarn 后才能使用时，说明${name}只对这类账号开放，请用户先用手机号登录。
- 工具名称和参数以 MCP 服务器给出的工具列表和参数说明为准，不要猜。`
