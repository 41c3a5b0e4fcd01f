// The controls of the remote screen. What it says by itself is in `remote`.
export const zh_remoteScreen: Readonly<Record<string, string>> = {
  'Circle what you want Tarn to notice': '圈出想让 Tarn 注意的地方',
  'Add a note for Tarn (optional)': '给 Tarn 写一句说明（可选）',
  'Clear drawing': '清除标记',
  'Send to Tarn': '发送给 Tarn',
  Reset: '重置',
}
