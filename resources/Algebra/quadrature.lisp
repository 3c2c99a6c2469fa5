; The numbers of integrals.
(in-package :maxima)

; Where an exponent or what stands below a line turns, the function may have a peak that is too narrow to be met by chance.
(defun peaks-between (f x a b)
  (let ((peaks nil) (places (if (and a b) (loop for i from 0 to 40 collect (+ a (* (- b a) (/ i 40d0)))) (inner-ones *places-of-all-sizes* a b))))
    (labels ((gather (slope &aux (angle (and slope (call-of '%atan slope)))) ; which is a number also where the slope is too large for one
               (loop for (from value to) in (and angle (changes-between angle x places))
                     for place = (change-between angle x from value to) when (stands-alone slope x place) do (push place peaks)))
             (look (e)
               (when (consp e)
                 (when (is-call e 'mexpt)
                   (let ((inside (if (freeof x (cadr e)) (caddr e) (cadr e))))
                     (unless (or (freeof x inside) (has-angle inside x)) (gather (slope-of inside x)))
                     (when (is-call inside 'mplus) (dolist (power (powers-of-e inside)) (gather (caddr power))))) ; 1/(e^(x - 5) + 1) falls at 5
                   (when (> (abs (or (real-at (caddr e)) 0)) 100) (gather (difference (cadr e) 1)))) ; x^5000 rises at 1
                 (mapc #'look (cdr e)))))
      (look f))
    peaks))
(defun places-of-sizes (sizes) (append (mapcar '- (reverse sizes)) sizes))
(defvar *places-of-all-sizes* (places-of-sizes (loop for power from -30 to 30 by 1/2 collect (* 1.23d0 (expt 10d0 power)))))
(defvar *places-beyond* (places-of-sizes (loop for power from 31 to 140 for size = (expt 10d0 power) collect (/ size) collect size)))

(defun inner-ones (places a b &optional (close 0))
  (remove-if-not (lambda (at) (and (or (null a) (< (+ a close) at)) (or (null b) (< at (- b close))))) places))
(defun end-at (end) (if (member end '($inf $minf)) nil (or (real-at end) (refuse "range"))))
; The number, or diverges; whether it is sure; and by what size it is compared with others, or that numbers are too slow to see it.
(defun number-of-integral (f x from to) (number-by-parts (lambda (f) (number-of-real-integral f x from to)) (in-powers-of-e f)))
; Of a complex function both parts are looked at.
(defun number-by-parts (number-of-real f &aux (sum 0d0) (sum-of-sizes 0d0) (are-sure t))
  (if (not (involves f '$%i)) (funcall number-of-real f)
      (loop for part in (list (attempted '$realpart f) (attempted '$imagpart f)) for unit in '(1 #c(0d0 1d0))
            do (multiple-value-bind (value is-sure size)
                   (cond ((eql part 0) (values 0d0 t)) ((and part (not (involves part '$%i))) (funcall number-of-real part)))
                 (unless (numberp value) (return value))
                 (incf sum (* unit value)) (incf sum-of-sizes (or size 0)) (unless is-sure (setq are-sure nil)))
            finally (return (values sum are-sure sum-of-sizes)))))
(defun number-of-real-integral (f x from to)
  (let ((a (end-at from)) (b (end-at to)))
    (cond ((eq from to) (values 0d0 t 0d0))
          ((or (eq from '$inf) (eq to '$minf) (and a b (> a b)))
           (multiple-value-bind (value is-sure size) (number-of-real-integral f x to from)
             (values (if (numberp value) (- value) value) is-sure size)))
          ((and a b (/= a 0) (is-near a b 1d-3)) ; 10^20 + 1 is 10^20 in numbers
           (number-of-real-integral (maxima-substitute (plus x from) x f) x 0 (plain ($ratsimp (difference to from)))))
          (t (let ((unit (unit-of-places f x a b)))
               (if (= unit 1) (number-between f x from to)
                   (flet ((in-units (end) (if (end-at end) (divided end (number-of unit)) end)))
                     (number-between (times (number-of unit) (maxima-substitute (times (number-of unit) x) x f)) x
                                     (in-units from) (in-units to)))))))))

; An atom ends at 10^-10 m, a line of light lies at 10^15 Hz: the unit in which f counts at about 1, a power of two, so that
; no digit changes. What counts as far as one can see, as sin(x/1000)/x does, is measured by its angles.
(defun unit-of-places (f x a b)
  (let ((places (inner-ones (append *places-of-all-sizes* (peaks-between f x a b)) a b)) (best 0) (most 0) (most-far-away 0))
    (flet ((look (places &aux (far-away (* 1d-3 (reduce 'max places :key 'abs :initial-value 0d0))))
             (setq most-far-away 0)
             (dolist (at places)
               (let ((weight (abs (* at (or (value-where f x at) 0)))))
                 (when (> weight most) (setq best (abs at) most weight))
                 (when (> (abs at) far-away) (setq most-far-away (max most-far-away weight)))))))
      (look places)
      (unless (< 1d-27 best 1d27) (look (append places (inner-ones *places-beyond* a b))))) ; that of e^(-x/10^40) lies there
    (cond ((>= most-far-away (* 1d-3 most)) (rational (/ (or (whole-turn f x) (* 2 pi-number)) 2 pi-number)))
          ((or (< 1d-137 best 1d-3) (< 1d3 best 1d137)) (expt 2 (round (log best 2))))
          (t 1))))

(defun breaks-between (f x a b &aux (close (* 1d-9 (if (and a b) (- b a) 1))))
  (sort (inner-ones (breaks-of f x (append (and a (list a)) (inner-ones *far-places* a b) (and b (list b)))) a b close) '<))

(defun peaks-and-borders (f x a b)
  (append (peaks-between f x a b) (inner-ones (mapcar 'real-at (or (borders-of f x) (places-of-turns f x))) a b)))
; The borders of cases lie before the tail, which would jump there, as also the pole of 1/(x (x - 9)) does. Those of angles have no end.
(defun number-between (f x from to)
  (let* ((a (end-at from)) (b (end-at to))
         (peaks (append (when (and a b (> (- b a) 1d9)) (inner-ones '(-1d2 1d2) a b)) (peaks-and-borders f x a b))) ; it counts at about 1
         (breaks (unless (has-angle f x) (breaks-between f x a b))) (turns (append breaks peaks))
         (low (or a (- (reduce 'min turns :initial-value (min 0d0 (or b 0d0))) 1)))
         (high (or b (+ (reduce 'max turns :initial-value (max 0d0 (or a 0d0))) 1)))
         (breaks (if (has-angle f x) (breaks-between f x low high) breaks))
         (inner (append breaks (remove-if (lambda (p) (find-if (lambda (other) (is-near p other 1d-9)) (list* low high breaks))) peaks)))
         (places (append (list low) (sort inner '<) (list high))) (sum 0d0) (sum-of-sizes 0d0) (doubt 0d0))
    (flet ((exactly (place) (cond ((eql place a) from) ((eql place b) to) (t (fraction-of place))))
           (gather (value &optional sure size)
             (cond ((eq value 'diverges) (return-from number-between 'diverges))
                   ((null value) (return-from number-between (values nil nil size))))
             (incf sum value) (incf sum-of-sizes (or size (abs value))) (unless sure (incf doubt (or size 1d300)))))
      (loop for (p q) on places while q do (if (value-where f x (/ (+ p q) 2)) (multiple-value-call #'gather (piece-of-integral f x (exactly p) (exactly q) (eql p a) (eql q b))) (gather nil)))
      (unless a (multiple-value-call #'gather (tail-of-integral f x low -1)))
      (unless b (multiple-value-call #'gather (tail-of-integral f x high 1))))
    (setq *doubt* (max *doubt* (* 1d-15 sum-of-sizes))) ; over a whole turn, sin(x) leaves few digits of what stands beside it
    ; What is sin(x) up to 2, and 0 behind it, has at 2 all that it has from 2 on.
    (values (if (< (abs sum) (* 1d-13 sum-of-sizes)) 0d0 sum) (<= doubt (* 1d-13 sum-of-sizes)) sum-of-sizes)))

; Near an end the function may grow, but less than 1/distance does, and far away it has to fall faster: else it diverges, or is
; slow, as x^-0.99 is, of which numbers never see enough. Each size, f(h) h, is that of a place so many times as near or far. The nearest
; may tell little: pi/2, where sec(x) has its pole, is a double.
(defun end-of-sizes (sizes times)
  (let ((falls (and (notany 'null sizes) (notany 'zerop sizes) (loop for (a b) on sizes while b collect (/ (log (/ a b)) (log times))))))
    (cond ((null falls) nil) ((some (lambda (fall) (> fall 0.05d0)) falls) nil) ((< (reduce 'min falls) 1d-4) 'diverges) (t 'slow))))
; e^(1/h) soon has no numbers. Nor has e^(1000 x) up to 1, which has a value there. From 10^-20 on, 1/x has one that is larger still; where
; poles were found in numbers, such a value tells nothing.
(defun end-beside (function length value is-exact)
  (let* ((nearest (* 1d-12 (min 1 length)))
         (sizes (loop for part in '(1d6 1d4 1d2 1) for h = (* part nearest) collect (let ((v (funcall function h))) (and v (* h (abs v))))))
         (end (if (and (null value) (member nil sizes) (grows-beyond-numbers (lambda (p) (let ((v (funcall function (/ 1 p)))) (and v (/ v p p)))) (/ 1 length))) 'diverges
                  (end-of-sizes sizes 100)))
         (there (and end is-exact value (sure-real-at value))))
    (unless (and there (>= (* nearest (abs there)) (car (last sizes)))) end)))

; Where f has no value at an end, it is written anew for the distance from there: right beside 1 nothing is left of
; the digits of x^2 - 1, but all of those of h^2 + 2 h. Those of ln(1 + h) are calculated with more digits. Where none get lost,
; as in (n^2/(n^2 + 1))^(n^3), the value is not worked out exactly, which has millions of digits.
(defun beside-end (f x end close)
  (unless (or (with-value (x (real-at end)) (and (real-at f) (not (loses-digits f 1d-9)))) (real-at (attempt (maxima-substitute end x f))))
    (let ((beside (attempt (plain ($ratsimp (maxima-substitute (plus x end) x f))))))
      (flet ((short (distance) (value-where beside x distance))
             (long (distance) (with-value (x distance) (value-of-many-digits beside))))
        (let ((value (and beside (short close))) (sure (and beside (long close))))
          (cond ((and sure (not (and value (is-near value sure 1d-12)))) #'long)
                (beside #'short)))))))
(defun value-of-many-digits (f &aux (short (number-at f)))
  (unless (and short (not (real-at f short))) ; arcsin(-7000) is complex with any digits
    (let ((value (with-many-digits f (points-of f)))) (and value (real-at (attempted '$float value))))))
(defun piece-of-integral (f x from to is-from-exact is-to-exact)
  (let* ((a (real-at from)) (b (real-at to)) (close (* 1d-2 (- b a)))
         (behind-a (beside-end f x from (* 1d-7 close))) (before-b (beside-end f x to (* -1d-7 close))))
    (labels ((at (point from-a from-b)
               (cond ((and behind-a from-a (< from-a close) (= point (+ a from-a))) (funcall behind-a from-a))
                     ((and before-b from-b (< from-b close) (= point (- b from-b))) (funcall before-b (- from-b)))
                     (t (value-where f x point)))))
      (let ((ends (list (end-beside (lambda (h) (at (+ a h) h nil)) (- b a) (attempt (maxima-substitute from x f)) is-from-exact)
                        (end-beside (lambda (h) (at (- b h) nil h)) (- b a) (attempt (maxima-substitute to x f)) is-to-exact))))
        (cond ((member 'diverges ends) 'diverges)
              ((member 'slow ends) (values nil nil 'slow))
              (t (catch 'no-value (complete-integral #'at a b))))))))

; Over many short pieces when one is not enough.
(defun complete-integral (function a b)
  (multiple-value-bind (value is-sure size) (integral-over function a b)
    (if (or is-sure (null value)) (values value is-sure size)
        (let ((sum 0d0) (sum-of-sizes 0d0) (all t) (step (/ (- b a) 8)))
          (dotimes (i 8)
            (multiple-value-bind (part part-sure part-size) (integral-over function (+ a (* i step)) (+ a (* (1+ i) step)))
              (unless part (return-from complete-integral nil))
              (incf sum part) (incf sum-of-sizes part-size) (unless part-sure (setq all nil))))
          (values sum (or all (<= (abs (- sum value)) (* 1d-8 sum-of-sizes))) sum-of-sizes)))))

; To infinity: by 1/t, or in steps whose sums are drawn to their limit where the function swings. Far out e^x is too large for a
; double, though e^x/(e^x - 1)^2 is none.
(defun tail-of-integral (f x start sign &aux (power (power-of-angles f x)))
  (if (< power 2) (tail-with-steady-angles f x start sign)
      (let ((place (times sign (raised x (divided 1 power)))))
        (tail-with-steady-angles (divided (times (maxima-substitute place x f) (raised x (divided 1 power))) (times power x)) x (expt (abs start) power) 1))))
; What turns faster and faster, as sin(x^2), turns steadily with x^2.
(defun power-of-angles (f x)
  (reduce 'max (mapcar (lambda (angle) (if (is-polynomial-fraction angle x) ($hipow ($expand angle) x) 1)) (turned-by f x)) :initial-value 1))
(defun tail-with-steady-angles (f x start sign &aux (has-digits (not (is-special f)))) ; those of erfc(e^x) take forever
  (flet ((at (point) (with-value (x (* sign point)) (or (real-at f) (and has-digits (value-of-many-digits f))))))
    (let* ((begin (if (> (* sign start) 0) (* sign start) 1d0))
           (steady-turn (whole-turn f x)) (turn (or steady-turn (* 2 pi-number)))
           (far (loop for p in '(1d3 1.7d4 3.1d5 7.7d6) collect (largest-from #'at p turn))) (end (end-of-sizes (cdr far) 20)))
      (cond ((grows-beyond-numbers #'at begin) 'diverges)
            ((some 'null far) nil)
            ((and end (not (swings #'at))) (if (eq end 'slow) (values nil nil 'slow) end))
            ((swings #'at)
             ; The last place is 25 times as far as the one before. What turns faster and faster, as sin(e^x), needn't fall.
             (let ((falls (<= (fourth far) (* 23 (third far)))))
               (multiple-value-bind (value is-sure fades) (if (and steady-turn (not falls)) nil (tail-by-steps #'at begin falls))
                 (if fades (values value is-sure) 'diverges))))
            (t (multiple-value-bind (value is-sure size)
                   (complete-integral (lambda (s from-a from-b) (declare (ignore from-b))
                                        (let* ((u (or from-a s)) (v (at (/ 1 u)))) (and v (/ v u u))))
                                      0d0 (/ 1 begin))
                 (multiple-value-bind (other is-other-sure) (if is-sure nil (tail-by-turns #'at begin turn))
                   (if is-other-sure (values other t) (values value is-sure size)))))))))
; The size of p f(p) within a turn, which begins as all others do. One place alone may be where sin(pi p) is zero, as it
; is at all whole numbers.
(defun largest-from (function place turn)
  (let ((sizes (loop for i below 13 collect (let* ((p (* turn (+ (fceiling place turn) (/ (+ i 0.3d0) 13)))) (v (funcall function p))) (and v (* p (abs v)))))))
    (and (notany 'null sizes) (reduce 'max sizes))))
; That of sin(x)^2/x^2, which is smooth from turn to turn.
(defun tail-by-turns (function begin turn)
  (slow-sum (lambda (i)
              (multiple-value-bind (value is-sure)
                  (integral-over (lambda (p a b) (declare (ignore a b)) (funcall function p)) (+ begin (* i turn)) (+ begin (* (1+ i) turn)))
                (and is-sure value)))
            0 9))
; After which all angles have turned as a whole, as after 2 those of sin(pi x) and cos(3 pi x), or else the slowest one.
(defun whole-turn (f x)
  (let ((rates (mapcar (lambda (angle) (abs (or (real-at ($diff angle x)) 0))) (turned-by f x))))
    (unless (or (null rates) (some 'zerop rates))
      (let* ((slowest (reduce 'min rates))
             (count (reduce 'lcm (mapcar (lambda (rate) (denominator (rationalize (coerce (/ rate slowest) 'single-float)))) rates))))
        (/ (* 2 pi-number (if (< count 100) count 1)) slowest)))))
(defun swings (function)
  (let ((changes 0) (former nil))
    (loop for i from 0 to 60 do (let ((v (funcall function (+ 50 (* i 0.7d0)))))
                                  (when (and v former (/= 0 v) (not (eq (plusp v) (plusp former)))) (incf changes))
                                  (when v (setq former v))))
    (> changes 3)))
; The last number before there is none, as of e^x, is still larger than those before it.
(defun grows-beyond-numbers (function begin)
  (let* ((p (if (funcall function (* 4 begin)) begin (* 1d-3 begin))) ; e^(1000 x) has few numbers from 0.7 on
         (sizes (loop for v = (funcall function p) repeat 100 while v
                      collect (* p (abs v)) do (setq p (if (= p (fround p)) (fceiling (* 1.3d0 p)) (* 1.3d0 p))))))
    (and (> (length sizes) 4) (> (car (last sizes)) 1d20) (apply '< (last sizes 3))
         (loop for q = p then (* 2 q) repeat 20 never (funcall function q))))) ; 1000^k/k! falls again
; What doesn't become smaller has no sum, though its limit would be drawn to one: that of 1 - 3 + 9 - 27 to 1/4.
(defun become-smaller (sizes)
  (let ((third (floor (length sizes) 3)))
    (<= (reduce 'max (last sizes third)) (* 0.95d0 (reduce 'max (subseq sizes 0 third))))))
; Half a turn of what swings, where its signs change regularly, as those of sin(b x)/x.
(defun half-turn (function)
  (let* ((changes (loop for p from 50d0 by 0.1d0 repeat 1000
                        for former = nil then value for value = (funcall function p)
                        when (and former value (< (* (signum former) (signum value)) 0))
                          collect (- p (* 0.1d0 (/ value (- value former))))))
         (steps (loop for (a b) on changes while b collect (- b a))))
    (if (and (cdr steps) (< (- (reduce 'max steps) (reduce 'min steps)) 1d-2)) (/ (reduce '+ steps) (length steps)) pi-number)))
; Over whole turns the steps of sin x are nothing, so that parts of them are looked at.
(defun tail-by-steps (function begin &optional fades)
  (let* ((sums nil) (sum 0d0) (step (half-turn function)) (part-of-step (* 0.38d0 step)) (sizes nil) (are-sure t))
    (flet ((part (from to)
             (multiple-value-bind (value is-sure) (integral-over (lambda (p a b) (declare (ignore a b)) (funcall function p)) from to)
               (unless is-sure (setq are-sure nil)) ; as where there is a pole
               (or value (return-from tail-by-steps nil)))))
      (dotimes (i 24)
        (let* ((from (+ begin (* i step))) (first (part from (+ from part-of-step))))
          (push (abs first) sizes)
          (push (incf sum (+ first (part (+ from part-of-step) (+ from step)))) sums))))
    (when (or fades (become-smaller (nreverse sizes)))
      (multiple-value-bind (value is-sure) (drawn-to-limit (nreverse sums)) (values value (and is-sure are-sure) t)))))

; Wynn's epsilon algorithm. Sure where values of two of its rows agree; the best one differs least from those beside it. A sum
; that stands still has yet to arrive where other terms follow, as every second one of a square wave.
(defun drawn-to-limit (sums)
  (let* ((row (without-rests sums)) (below (mapcar (constantly 0d0) (cons 0 row))) (noise (* 1d-14 (reduce 'max sums :key 'abs)))
         (best (car (last sums))) (former best) (off nil) (depth 0) (is-sure (null (cdr row))))
    (flet ((end () (return-from drawn-to-limit (if is-sure (surely best (+ noise (or off 0))) best))))
      (loop while (cdr row)
            do (let ((next (loop for (a b) on row for under in (cdr below) while b
                                 collect (cond ((/= a b) (+ under (/ 1 (- b a))))
                                               ((evenp depth) (setq best a off 0 is-sure t) (end))
                                               (t (end))))))
                 (setq below row row next)
                 (incf depth)
                 (when (evenp depth)
                   (let* ((value (car (last row))) (distance (loop for other in (cons former (last row 7)) maximize (abs (- value other)))))
                     (when (is-near former value 1d-9) (setq is-sure t))
                     (when (or (null off) (and (cdr row) (< distance off))) (setq best value off distance))
                     (setq former value)))))
      (end))))
(defun without-rests (sums)
  (let ((size (reduce 'max sums :key 'abs)))
    (loop for former = nil then sum for sum in sums unless (and former (is-near sum former 1d-15 size)) collect sum)))
