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

  "Couldn't load this image": '无法加载这张图片',
  "This file can't be loaded from your computer.": '无法从电脑加载这个文件。',
  'This file is not on your computer.': '这个文件不在你的电脑上。',
  'That file is no longer in the library.': '这个文件已不在资料库中。',
}
