/** Installs a newer version of the Android app. The phone downloads the package, and refuses packages of other apps. */
import { askPhone, onPhone } from './bridge.ts'
import { fullAddress } from './files.ts'

export interface Installation {
  /** Resolves when the installation starts or the user stops the download. Rejects with a message for the user. */
  done: Promise<void>
  stop: () => void
}

const STOPPED = 'STOPPED'
const reasons: Record<string, string> = { FOREIGN: '安装包不是本应用的，没有安装' }

export function installPackage(address: string, progress: (percent: number) => void): Installation {
  const stopHearing = onPhone('Update', 'progress', ({ percent }) => progress(percent))
  let endWaiting = () => {}
  // without a network the phone reports only much later that it has stopped the download
  const stopped = new Promise<void>((resolve) => (endWaiting = resolve))
  const failed = ({ code }: { code: string }) => {
    if (code !== STOPPED) throw new Error(reasons[code] ?? '下载失败，请检查网络！')
  }
  const installed = askPhone('Update', 'install', { address: fullAddress(address) }).catch(failed)
  return {
    done: Promise.race([installed, stopped]).finally(stopHearing),
    stop() {
      void askPhone('Update', 'stop')
      endWaiting()
    },
  }
}
