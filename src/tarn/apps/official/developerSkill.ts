// What the developer plugin teaches agents. The text is long, so that only the plugin's page loads it.
import { type OfficialSkill, skillDocument } from './officialPlugin'

/**
 * Holds the developer skill as data and turns it into a document for agents. The long text goes
 * into the one entry of the skill list, beside its names and descriptions, and the function at the
 * end passes an entry to the shared document builder together with this plugin's marker. The list
 * is also read by the agent instructions, which take the descriptions from it for translation.
 */
export const TARN_DEVELOPER_SKILL_NAME = 'tarn-developer'
/**
 * One marker serves whichever skill of this plugin is rendered. It has the form of an HTML
 * comment, which Markdown viewers don't display.
 */
export const TARN_DEVELOPER_SKILL_MARKER = '<!-- tarn-official-plugin:tarn-developer -->'

/**
 * This is a template literal, so backticks inside the text need a backslash, and a dollar sign
 * before a brace would start an expression. The nine capabilities described here are those named
 * in the skill's description and the plugin copy, so a change to one belongs in the others too.
 * The text asks for a fallback for each of them, as the directive for agents does.
 */
const BODY = `# Tarn 开发者：一句话做出能用的应用

用户用一句话说出想要什么，你交付一个打开就能用的应用页。他可能从来没有写过代码，所以不要让他选框架、配环境或申请密钥。应用页保存在他的空间里，有自己的数据，在电脑和手机上都能打开。

更多细节在两份参考资料里：能力、模板和组件见 \`references/capabilities-and-uikit.md\`；走出沙盒见 \`references/developer-api-key-and-standalone.md\`。

---

## 一、三步交付

### 1. 听懂意图

从一句话里找出四件事：给谁用、最常做的动作是什么、哪些数据要留下来、什么样算好用。缺的部分先按常识补上，做出第一版再请用户改。不要问技术问题，也不要索要外部 API 密钥。

### 2. 选对形式

- **应用页（默认）**：会反复打开、要保存数据或要用到 AI 的东西。
- **一次性的可视化**：只为看懂眼前的一件事，用完就不再需要。
- **独立项目**：只有用户明确要代码仓库、网站、脚本或自己的服务器时，才在工作区里建立。

拿不准时做应用页。以后想变成独立项目，代码可以再搬出去。

### 3. 达到可以交付的质量

- **先显示，再连接**。打开后立刻画出完整的界面，然后再申请原生能力。任何一项能力没有给到，界面都不能空白或卡住。
- **每项能力都有退路**。不能朗读就显示文字，不能保存就留在内存里，并且告诉用户。
- **窄屏也能用**。在 360 像素宽的屏幕上不出现横向滚动，可以点的地方不小于 44 像素，键盘弹出时不挡住正在输入的内容。
- **人人可用**。使用语义化的标签，每个控件有名字，键盘能走到，文字和背景有足够的对比度，深色和浅色都要看过。
- **照顾四种状态**：加载中、没有内容、出错、内容很多。空白页要告诉用户第一步做什么。
- **文字用用户的语言**，短而具体。按钮写动作，例如「保存笔记」，不写「提交」。
- **不做自己的 AI 侧栏**。宿主会在每个应用页上放一个可以收起的聊天气泡和划词评论卡片，用户随时能在那里提问。应用自己再做一个，只会重复并且挤占空间。

---

## 二、原生能力

应用页通过运行环境使用下面的能力，不需要任何外部密钥。发布时声明要用到的能力，只声明真正用到的。具体的方法名和参数，以发布工具 \`tarn_app_publish\` 的说明为准，不要凭记忆猜。

- **db：保存数据**。增删改查和监听变化。多台设备会看到同一份数据，所以写入时只改需要改的字段。退路：保存在当前页面里，并提示「关闭后不会保留」。
- **ai：文字智能**。生成、改写、总结、分类，支持逐字返回。把用户的内容和你的指令分开传，要结构化结果时说明格式，并检查返回的内容。退路：保留手动填写的办法。
- **media：图片和视频**。按描述生成，会消耗用户的积分，所以由用户点击触发，不要自动批量生成。生成需要时间，显示进度。退路：让用户选择自己的图片。
- **voice：语音**。听写、朗读和实时语音。第一次使用会请用户允许麦克风，录音时要有明显的标志和停止按钮。退路：文字输入和文字显示。
- **chat：对话**。把用户选中的内容或当前状态交给宿主的聊天气泡。不要用它代替应用自己的按钮。退路：复制文字。
- **tarnbot：智能伙伴**。请用户的 Tarnbot 加入，例如在会议里记录或回答。说明它会看到什么。退路：隐藏入口。
- **desktop：电脑**。打开文件、链接或应用。每次都由用户点击触发。用户在手机上打开时，说明动作会发生在电脑上。退路：显示路径或链接，供用户复制。
- **files：文件**。读取用户选中的文件，保存结果。只读选中的，不去翻别的目录。退路：粘贴文字，或拖入内容。
- **downloads：导出**。把结果存成文件，例如 CSV、图片或文档。文件名写清内容和日期。退路：复制到剪贴板。

---

## 三、界面组件（tarn-ui-kit）

默认使用 Tarn UI Kit。它的样式与页面互相隔离，会跟随用户的主题、强调色和深浅模式，所以不用自己调颜色。

- **基础组件**：按钮、输入框、选择器、开关、标签页、卡片、列表、对话框、提示、进度和空状态。
- **场景插件**：阅读器、录音与转写条、会议栏、图片与视频展示、数据图表、日历和看板。它们已经接好对应的原生能力和退路，比自己拼更可靠。

使用时记住：

1. 先找现成的场景插件，再用基础组件搭，最后才自己写。组件的准确名称和属性以 UI Kit 的说明为准。
2. 自己写的部分沿用组件的间距、圆角和字号，不要覆盖组件内部的样式，也不要改宿主的样式。
3. 一个页面只有一个主要按钮。次要动作收进菜单。
4. 动效短而有用。用户设置了减少动态效果时，就不要动。

---

## 四、沙盒、走出沙盒和发布后的检查

**沙盒里的规则**

- 页面不能自己访问网络。数据和智能都通过原生能力取得，不要写外部请求。
- 不能嵌入别的网页，不能提交表单到外部地址。
- 把需要的脚本和样式写在文档里，不要依赖很多外部库。
- 用户的内容显示之前要转义，不要当作 HTML 插入。
- 不在页面里保存密码、密钥和身份证件。

**什么时候走出沙盒**

用户要独立的网站、仓库、脚本或后台服务时，才需要个人 Tarn 开发者 API Key。它由用户在电脑端的开发者设置里创建。密钥从环境变量读取，或通过密钥卡片传入，**永远不写进代码**，也不放进会在浏览器里运行的文件。

**发布后逐项检查**

1. 重新打开应用，确认没有报错，第一屏马上出现。
2. 走一遍最常用的流程，关掉再打开，数据还在。
3. 拒绝每一项权限，界面仍然能用，并说明原因。
4. 用 360 像素宽看一遍，再看深色模式。
5. 输入很长的文字、空白和表情符号，布局不乱。

做完以后，用一两句话告诉用户它在哪里、能做什么，再给两三个可以继续改进的方向。没有检查过的，不要说已经可以用了。`

/**
 * The description is also a key in TARN_DEVELOPER_ZH_CN_COPY, where it leads to the Chinese short
 * description. Two skills with the same description would share one entry there, the later one
 * winning.
 */
export const TARN_DEVELOPER_SKILLS: readonly OfficialSkill[] = [
  {
    name: TARN_DEVELOPER_SKILL_NAME,
    description:
      'Build complete, production-quality Tarn Page Apps, AI mini-apps, immersive readers, meeting tools, and standalone web apps in one sentence—with zero external API keys required. Defaults to composing tarn-ui-kit primitives & widgets and Tarn native capabilities (db, ai, media, voice, chat, tarnbot, desktop, files, downloads), plus Personal Tarn Developer API Keys when building outside the sandbox.',
    displayName: { en: 'Tarn Developer', zhCN: 'Tarn 开发者' },
    shortDescription: {
      en: 'Build Tarn page apps and small tools from one sentence',
      zhCN: '一句话做出 Tarn 应用页和小工具',
    },
    body: BODY,
  },
]

/**
 * Accepts any OfficialSkill and doesn't check that it is in the list above. The marker is this
 * plugin's in any case, so a skill of another plugin would be labelled as belonging here.
 */
export function tarnDeveloperSkillMarkdown(skill: OfficialSkill): string {
  return skillDocument(skill, TARN_DEVELOPER_SKILL_MARKER)
}
