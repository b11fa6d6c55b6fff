package office.phone;

import android.app.Notification;
import android.app.PendingIntent;
import android.app.Service;
import android.content.Intent;
import android.content.pm.ServiceInfo;
import android.content.res.AssetFileDescriptor;
import android.media.MediaPlayer;
import android.os.Build;
import android.os.IBinder;
import androidx.core.app.NotificationChannelCompat;
import androidx.core.app.NotificationCompat;
import androidx.core.app.NotificationManagerCompat;
import androidx.core.app.ServiceCompat;
import java.io.IOException;

/**
 * When the user has switched to another app, Android stops this one within minutes, unless it plays something and shows
 * a notice. So this service plays a track without end. The user can hear his own music at the same time.
 */
public class PlayService extends Service {

    static final String TRACK = "track";
    private static final String CHANNEL = "playing";

    private MediaPlayer player;

    @Override
    public int onStartCommand(Intent intent, int flags, int startId) {
        int type = Build.VERSION.SDK_INT >= Build.VERSION_CODES.Q ? ServiceInfo.FOREGROUND_SERVICE_TYPE_MEDIA_PLAYBACK : 0;
        ServiceCompat.startForeground(this, 1, notice(), type);
        if (player == null) play(intent.getStringExtra(TRACK));
        return START_NOT_STICKY;
    }

    private void play(String track) {
        player = new MediaPlayer();
        try (AssetFileDescriptor file = getAssets().openFd(track)) {
            player.setDataSource(file.getFileDescriptor(), file.getStartOffset(), file.getLength());
            player.setLooping(true);
            player.prepare();
            player.start();
        } catch (IOException error) {
            stopSelf();
        }
    }

    private Notification notice() {
        NotificationManagerCompat.from(this).createNotificationChannel(
            new NotificationChannelCompat.Builder(CHANNEL, NotificationManagerCompat.IMPORTANCE_LOW).setName("后台运行").build()
        );
        Intent open = getPackageManager().getLaunchIntentForPackage(getPackageName());
        return new NotificationCompat.Builder(this, CHANNEL)
            .setSmallIcon(getResources().getIdentifier("notice", "drawable", getPackageName()))
            .setContentTitle("正在后台运行")
            .setContentIntent(PendingIntent.getActivity(this, 0, open, PendingIntent.FLAG_IMMUTABLE))
            .setOngoing(true)
            .build();
    }

    /** A user who wipes the app off the list of open apps wants it to end. */
    @Override
    public void onTaskRemoved(Intent intent) {
        stopSelf();
    }

    @Override
    public void onDestroy() {
        if (player != null) player.release();
    }

    @Override
    public IBinder onBind(Intent intent) {
        return null;
    }
}
