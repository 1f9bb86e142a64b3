/** Phones and watches as the microphone. */
export const phoneMic: Record<string, string> = {
  手表已断开: 'Watch disconnected',
  '未能配对：这台电脑无法安全保存设备密钥': 'Not paired: this computer cannot store the device’s key safely.',
  移除: 'Remove',
  '移除“{{name}}”？': 'Remove “{{name}}”?',
  这台手表: 'this watch',
  这台手机: 'this phone',
  '移除后可在 iPhone 上重新授权。': 'You can allow it again on your iPhone.',
  '移除后需要重新扫码配对。': 'To use it again, you will have to scan a new code.',
}
