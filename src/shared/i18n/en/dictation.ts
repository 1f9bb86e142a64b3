/** Messages while a dictation starts, stops or fails. */
export const dictation: Record<string, string> = {
  '未登录，无法开始听写': 'Sign in to start dictating.',
  '录音启动超时。请检查麦克风权限和输入设备。':
    'Recording took too long to start. Check the microphone and its permission.',
  '无法使用麦克风。请在“系统设置 → 隐私与安全性 → 麦克风”中允许 Nuvra。':
    'Nuvra cannot use the microphone. Allow it in System Settings → Privacy & Security → Microphone.',
  手机麦克风未连接: 'Phone microphone not connected',
  语音识别服务返回了不支持的音频格式: 'The speech service asked for an unsupported audio format.',
  '无法连接语音识别服务，请检查网络': 'The speech service could not be reached. Check your network.',
  '录音已中断，请稍后重试': 'Recording was interrupted. Try again in a moment.',
  '录音已中断，请重启 Nuvra': 'Recording was interrupted. Restart Nuvra.',

  听写已取消: 'Dictation cancelled',
  你离开时听写已结束: 'Dictation ended while you were away.',
  退出应用时听写已结束: 'Dictation ended when Nuvra quit.',
  '网络较慢，正在取回结果…': 'Slow network. Fetching your text…',
  '识别失败，未收到转写结果': 'Your speech was heard, but no text came back.',
  选区已丢失: 'The selection is gone.',
  'AI 改写失败': 'The AI could not rewrite the text.',
  插入超时: 'Inserting the text took too long.',
  文本插入失败: 'The text could not be inserted.',
  无法将文本插入目标应用: 'The application did not accept the text.',
  '未插入，已复制': 'Not inserted. Copied to the clipboard.',
  '未替换，已复制': 'Not replaced. Copied to the clipboard.',
  已复制到剪贴板: 'Copied to the clipboard',
  选区未修改: 'The selection was not changed.',
  已保存到笔记: 'Saved to your notes',
  '磁盘已满，未记入历史': 'The disk is full: not kept in the history.',
  未能记入历史: 'Not kept in the history.',
  '未能记入历史，文字已复制': 'Not kept in the history, but copied to the clipboard.',
  '保存到笔记失败，请重试': 'The note could not be saved. Try again.',
}
