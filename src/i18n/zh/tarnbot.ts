// Tarnbots, the user's own assistants, and their group chats.
export const zh_tarnbot: Readonly<Record<string, string>> = {
  Assistant: '助手',
  Assistants: '助手',
  'Messages from Tarnbots': 'Tarnbot 的消息',
  'Message {name}…': '给 {name} 发消息…',
  Replied: '已回复',
  'Needs you': '需要你处理',
  Face: '形象',
  Colour: '颜色',
  '{n} Tarnbot|{n} Tarnbots': '{n} 个 Tarnbot',

  // Faces and colours
  'Block kid': '方块小孩',
  'Cat kid': '小猫',
  'Robot kid': '小机器人',
  'Dog kid': '小狗',
  'Chick kid': '小鸡',
  'Penguin kid': '小企鹅',
  Sprout: '嫩芽',
  Orbit: '轨道',
  Bloom: '花朵',
  Lantern: '灯笼',
  Moth: '飞蛾',
  Cloud: '云朵',
  Fox: '狐狸',
  Spark: '火花',
  Prism: '棱镜',
  Drop: '水滴',
  'Its own colour': '原本的颜色',
  Purple: '紫色',
  Blue: '蓝色',
  Green: '绿色',
  Amber: '琥珀色',

  // What a new one begins as. The agent reads the instructions as they stand here.
  'Personal assistant': '个人助手',
  'Research partner': '研究伙伴',
  'Project partner': '项目伙伴',
  'Help me with research, writing, planning, and everyday work. Be concise, practical, and clear about what you have verified. Remember useful preferences with their sources. Use the skills I enable and ask when you need a decision.':
    '帮我做研究、写作、规划和日常工作。回答要简洁、实用，并说明哪些内容经过核实。记住有用的偏好及其来源。使用我启用的技能，需要我决定时就问我。',
  'Be my research partner. Find primary sources, compare evidence, distinguish facts from assumptions, and give me useful conclusions with sources. Keep research notes and suggest follow-ups only when they help.':
    '做我的研究伙伴。查找一手资料，比较证据，区分事实与假设，给我附有来源的实用结论。保留研究笔记，只在有帮助时才建议后续工作。',
  'Help me move my projects forward. Understand the goal, inspect current work, use scoped worker threads when useful, track decisions and blockers, and report verified results. Preserve existing work and respect approvals.':
    '帮我推进项目。理解目标，查看当前工作，必要时使用范围明确的工作线程，跟踪决定和阻碍，并报告经过核实的结果。保留已有工作，尊重审批。',
  'Choose a name of 1–160 characters.': '请输入 1–160 个字符的名称。',
  'Describe how your assistant should help, using up to 16,000 characters.':
    '请描述助手应如何帮助你，最多 16,000 个字符。',
  'Keep the instructions under 16,000 characters.': '说明请控制在 16,000 个字符以内。',

  'This Tarnbot is no longer on your computer.': '这个 Tarnbot 已不在你的电脑上。',
  'This Tarnbot is not set up yet.': '这个 Tarnbot 尚未设置。',
  'Tarn has not loaded its workspace yet. Try again in a moment.': 'Tarn 尚未加载工作区。请稍后再试。',
  'Pictures and files in group chats need a newer Tarn on the computer. Update Tarn on the computer, or send text only.':
    '在群聊中发送图片和文件需要电脑上较新版本的 Tarn。请更新电脑上的 Tarn，或只发送文字。',

  // What the computer refuses in a group chat
  'This group chat no longer exists.': '这个群聊已不存在。',
  'Each Tarnbot can be in a group chat once.': '每个 Tarnbot 在一个群聊中只能出现一次。',
  'Give the group chat a name.': '请给群聊取个名称。',
  'That Tarnbot is not in this group chat.': '该 Tarnbot 不在这个群聊中。',
  'Nothing is running in this group chat.': '这个群聊中没有正在进行的回复。',
  'This group chat is full. Start a new one.': '这个群聊已满。请新建一个。',
  'The Tarnbots have answered each other too many times. Send a new message.':
    'Tarnbot 之间的来回回复太多了。请发送一条新消息。',
  'The members changed on your computer. Open the chat again.': '成员已在电脑上更改。请重新打开群聊。',
  'Stop the reply in progress first.': '请先停止正在进行的回复。',
  'A Tarnbot in this chat is paused, archived or deleted. Resume it or pick another.':
    '群聊中有 Tarnbot 已暂停、归档或删除。请恢复它或另选一个。',
  'Two Tarnbots share that name. Pick who should answer.': '有两个 Tarnbot 同名。请选择由谁回答。',
  'A Tarnbot could not answer. Check its model on your computer.':
    '有 Tarnbot 无法回答。请在电脑上检查它的模型。',
  'A photo or file could not be sent. Attach it again.': '有照片或文件未能发送。请重新添加。',
  'This message was already sent. Write it again.': '这条消息已经发送过。请重新输入。',

  // Lists of Tarnbots and group chats
  Lead: '主理',
  Ungrouped: '未分组',
  '[File]': '[文件]',
  '[Photo]': '[照片]',
  'Couldn’t do that': '操作未完成',
  'Restart {name}?': '重新启动 {name}？',
  'Its session on your computer starts afresh. The chat, its memory and its library stay.':
    '它在电脑上的会话将重新开始。聊天、记忆和资料库都会保留。',
  Restart: '重新启动',
  'Delete {name}?': '删除 {name}？',
  'This removes the Tarnbot, its conversation, memory and scheduled tasks from your computer. Linked projects stay unchanged.':
    '这会从电脑上移除该 Tarnbot 及其对话、记忆和定时任务。关联的项目保持不变。',
  'The group chat and its messages are removed. The Tarnbots in it stay.':
    '群聊及其消息将被移除。其中的 Tarnbot 会保留。',
}
