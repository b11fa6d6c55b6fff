/**
 * The permissions of the Android app, and the reasons that iOS shows to users. If an app shop refuses a permission that
 * no feature uses, remove it here.
 */

const permissions = [
  'ACCESS_CHECKIN_PROPERTIES',
  'ACCESS_COARSE_LOCATION',
  'ACCESS_FINE_LOCATION',
  'ACCESS_LOCATION_EXTRA_COMMANDS',
  'ACCESS_MOCK_LOCATION',
  'ACCESS_NETWORK_STATE',
  'ACCESS_WIFI_STATE',
  'CALL_PHONE',
  'CHANGE_NETWORK_STATE',
  'CHANGE_WIFI_STATE',
  'INSTALL_PACKAGES',
  'INTERNET',
  'MODIFY_AUDIO_SETTINGS',
  'MOUNT_UNMOUNT_FILESYSTEMS',
  'READ_LOGS',
  'READ_PHONE_STATE',
  'RECORD_AUDIO',
  'REQUEST_INSTALL_PACKAGES',
  'SET_ALARM',
  'SET_WALLPAPER_HINTS',
  'SIGNAL_PERSISTENT_PROCESSES',
  'STATUS_BAR',
  'SUBSCRIBED_FEEDS_READ',
  'SUBSCRIBED_FEEDS_WRITE',
  'USE_SIP',
  'VIBRATE',
  'WAKE_LOCK',
  'WRITE_EXTERNAL_STORAGE',
  'WRITE_SETTINGS',
]

/** On newer versions of Android, an app that writes files or plays sound in the background needs these, too. */
const newer = ['READ_EXTERNAL_STORAGE', 'FOREGROUND_SERVICE', 'FOREGROUND_SERVICE_MEDIA_PLAYBACK']

export const androidPermissions = [...permissions, ...newer].map((name) => `android.permission.${name}`)

/** iOS ends an app that opens the microphone, the camera or the photos without such a reason. */
export const reasons = {
  NSMicrophoneUsageDescription: '用于在聊天中发送语音消息。',
  NSCameraUsageDescription: '用于拍摄商品、单据和头像的照片。',
  NSPhotoLibraryUsageDescription: '用于选择要上传的商品、单据和头像图片。',
  NSPhotoLibraryAddUsageDescription: '用于把分享海报保存到相册。',
}
