package office.phone;

import android.app.Notification;
import android.app.Service;
import android.content.Intent;
import android.content.pm.ServiceInfo;
import android.os.Build;
import android.os.IBinder;
import androidx.core.app.NotificationChannelCompat;
import androidx.core.app.NotificationCompat;
import androidx.core.app.NotificationManagerCompat;
import androidx.core.app.ServiceCompat;

/** Android stops apps behind others within minutes, unless one says that it plays something, and shows that it does. */
public class PlayService extends Service {

    private static final String CHANNEL = "playing";

    @Override
    public int onStartCommand(Intent intent, int flags, int startId) {
        int type = Build.VERSION.SDK_INT >= Build.VERSION_CODES.Q ? ServiceInfo.FOREGROUND_SERVICE_TYPE_MEDIA_PLAYBACK : 0;
        ServiceCompat.startForeground(this, 1, notice(), type);
        return START_NOT_STICKY;
    }

    private Notification notice() {
        NotificationManagerCompat.from(this).createNotificationChannel(
            new NotificationChannelCompat.Builder(CHANNEL, NotificationManagerCompat.IMPORTANCE_LOW).setName("后台运行").build()
        );
        return new NotificationCompat.Builder(this, CHANNEL)
            .setSmallIcon(getResources().getIdentifier("notice", "drawable", getPackageName()))
            .setContentTitle("正在后台接收消息")
            .setOngoing(true)
            .build();
    }

    /** Whoever wipes the app away wants it to end. */
    @Override
    public void onTaskRemoved(Intent intent) {
        stopSelf();
    }

    @Override
    public IBinder onBind(Intent intent) {
        return null;
    }
}
