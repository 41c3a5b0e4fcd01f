// Pictures, videos and previews.
export const zh_media: Readonly<Record<string, string>> = {
  Picture: '图片',
  'Drawing image…': '正在画图…',
  'Generating video…': '正在生成视频…',
  'Couldn’t make this image': '没能生成这张图片',
  'Couldn’t make this video': '没能生成这段视频',
  'Tap to edit': '点按编辑',
  'Play {name}': '播放 {name}',
  'Local preview': '本地预览',
  'Create an image{ratio}: {prompt}': '画一张图{ratio}：{prompt}',
  ' (aspect ratio {ratio})': '（宽高比 {ratio}）',
}
