; Derivatives, integrals, limits, series, sums and differential equations.
(in-package :maxima)

(defun letter (x) (if (is-unknown x) x (refuse "unknown-wrong" (from-maxima x))))

; {x, 0, 1}, or x alone.
(defun range-of (range) (if (is-list range) (cdr range) (list range)))

; Who names no letter means the only one.
(defun only-letter (f)
  (let ((letters (variables-in f))) (if (and letters (null (cdr letters))) (car letters) (refuse-unnamed letters))))
; sin x is a product of two letters, which shows when they are named.
(defun refuse-unnamed (letters)
  (if (cdr letters) (refuse "unknown-among" (from-maxima (make-list-of (reverse letters)))) (refuse "unknown-missing")))

(define |D| (f &rest variables)
  (dolist (variable (or variables (list (only-letter f))) f)
    (let ((range (range-of variable)))
      (cond ((is-list (car range)) (setq f (make-list-of (mapcar (lambda (v) (derivative f v 1)) (cdar range)))))
            ((eql (cadr range) 0))
            ((and (cadr range) (not (integerp (cadr range)))) (refuse "whole-number" (from-maxima (cadr range))))
            (t (setq f (derivative f (letter (car range)) (or (cadr range) 1))))))))

(defun derivative (f x times)
  (cond ((is-call f 'mlist 'mequal) (cons (car f) (mapcar (lambda (part) (derivative part x times)) (cdr f))))
        ((is-call f 'piecewise)
         (flet ((of (value) (derivative value x times)))
           (list* (car f) (make-list-of (mapcar (lambda (piece) (make-list-of (list (of (cadr piece)) (caddr piece)))) (cdadr f))) (mapcar #'of (cddr f)))))
        ((not (symbolp x))
         (let ((letter (letter-for x))) (put-letter letter x (derivative (put-letter x letter f) letter times))))
        (t (prepare-derivatives f times)
           (let ((value (attempted '$diff f x times)))
             (when (or (null value) (has-noun value '%derivative)) (refuse "noderivative"))
             (shortest value (if (is-polynomial-fraction value x) '($ratsimp $factor) '($ratsimp)))))))
(defun has-noun (e &rest nouns) (and (consp e) (or (member (caar e) nouns) (some (lambda (part) (apply 'has-noun part nouns)) (cdr e)))))

; For ways that never change a value.
(defun shortest (expression ways)
  (let ((best expression) (size (size-of expression)))
    (when (< size 200)
      (dolist (way ways)
        (let ((other (plain (attempted way expression))))
          (when (and other (< (size-of other) size)) (setq best other size (size-of other))))))
    best))

; Integrals.

(define |Integrate| (f &rest ranges-and-options)
  (let ((ranges (remove-if (lambda (r) (is-call r 'rule)) ranges-and-options)))
    (with-options (remove-if-not (lambda (r) (is-call r 'rule)) ranges-and-options)
      (unless ranges (setq ranges (list (only-letter f))))
      ; The last range is the innermost one.
      (dolist (range (reverse ranges) f)
        (setq f (if (is-list range) (definite-integral f (letter (cadr range)) (caddr range) (cadddr range))
                    (antiderivative f (letter range))))))))

(defun antiderivative (f x)
  (cond ((is-list f) (make-list-of (mapcar (lambda (part) (antiderivative part x)) (cdr f))))
        ((freeof x f) (times f x))
        (t (or (known-antiderivative f x) (refuse "noantiderivative")))))

(defun real-form (e)
  (if (involves e '$%i) (let ((real (attempted '$realpart e))) (or (and real (simplest real)) e)) e))

; Not all functions of maxima's have a name here.
(defun can-be-shown (e)
  (let ((is-shown nil)) (catch 'refused (from-maxima e) (setq is-shown t)) is-shown))

; The first one whose derivative has the right values, at positive and negative points.
(defun known-antiderivative (f x)
  (let ((*is-generic* t) (best nil))
    (flet ((look (f way)
             (unless best
               (let ((found (attempt (funcall way f))))
                 (when (and found (not (has-noun found '%integrate)) (can-be-shown found))
                   (dolist (candidate (list found (real-form found)))
                     (when (and (not best) (not (involves candidate '$%i)) (is-antiderivative candidate f x)) (setq best candidate)))
                   (when (and (not best) (involves f '$%i) (is-antiderivative found f x)) (setq best found)))))))
      (flet ((plain-way (f) (let (($domain '$real) ($logabs t)) ($integrate f x)))
             (risch-way (f) (plain ($risch f x))))
        (look f #'plain-way)
        (unless best (look (plain (attempted '$ratsimp f)) #'plain-way))
        (unless best (look (plain (attempted '$trigreduce f)) #'plain-way))
        (unless best (look (plain (attempted '$expand f)) #'plain-way))
        (unless best (look f #'risch-way))
        (unless best (look f (lambda (f) (special-antiderivative f x))))))
    (and best (without-constants (without-needless-bars (shortest-verified best f x)) x))))

; At many points. Were it negative elsewhere, the logarithm would have the same derivative there.
(defun is-always-positive (e)
  (let ((x (variables-in e)))
    (and x (null (cdr x))
         (loop for i from -40 to 40
               always (let ((value (with-value ((car x) (* 0.37d0 i)) (real-at e)))) (and value (> value 0)))))))

(defun without-needless-bars (e)
  (cond ((atom e) e)
        ((and (is-call e 'mabs) (is-always-positive (cadr e))) (cadr e))
        (t (simplifya (cons (list (caar e)) (mapcar 'without-needless-bars (cdr e))) nil))))

(defun shortest-verified (found f x)
  (let ((best found) (size (size-of found)))
    (dolist (way '($ratsimp $trigsimp $factor $expand))
      (let ((other (plain (attempted way found))))
        (when (and other (< (size-of other) size) (is-antiderivative other f x)) (setq best other size (size-of other)))))
    best))
(defun without-constants (e x)
  (let ((expanded (if (is-call e 'mplus) e nil)))
    (if expanded (sum-of-all (remove-if (lambda (term) (freeof x term)) (cdr expanded))) e)))

(defun is-antiderivative (candidate f x)
  (let ((slope (attempted '$diff candidate x)))
    (and slope (not (has-noun slope '%derivative)) (are-same slope f))))

; Integrals that have names: of sin(a x)/x and its like.
(defun special-antiderivative (f x)
  (let ((g (plain ($ratsimp (times f x)))))
    (cond ((and (is-call g '%sin '%cos) (is-multiple (cadr g) x))
           (call-of (if (is-call g '%sin) '%expintegral_si '%expintegral_ci) (cadr g)))
          ((and (is-call g 'mexpt) (eq (cadr g) '$%e) (is-multiple (caddr g) x)) (call-of '%expintegral_ei (caddr g)))
          ((alike1 f (raised (call-of '%log x) -1)) (call-of '%expintegral_li x)))))
(defun is-multiple (e x) (freeof x (plain ($ratsimp (divided e x)))))

(defun definite-integral (f x from to)
  (unless (and from to) (refuse "range"))
  (if (is-list f) (make-list-of (mapcar (lambda (part) (definite-integral part x from to)) (cdr f)))
      (let ((letters (remove x (variables-in (make-list-of (list f from to))))))
        (if letters (integral-with-letters f x from to) (integral-of-numbers f x from to)))))

; First the number, then the formula that has this value.
(defun integral-of-numbers (f x from to)
  (multiple-value-bind (number is-sure) (number-of-integral f x from to)
    (when (eq number 'diverges) (refuse "diverges"))
    (let ((*is-generic* t))
      (dolist (candidate (integral-candidates f x from to))
        (let* ((value (funcall candidate)) (at (and value (not (has-noun value '%integrate '%limit '%at)) (number-at value))))
          (when (and at number (is-near at number (if is-sure 1d-8 1d-4)) (can-be-shown value))
            (return-from integral-of-numbers (simplest value))))))
    (unless is-sure (refuse "unsure"))
    (note "decimals")
    (setq *has-decimals* t)
    number))

(defun integral-candidates (f x from to)
  (list (lambda () (attempted '$integrate f x from to))
        (lambda () (let (($domain '$real)) (attempted '$integrate f x from to)))
        (lambda () (let ((whole (known-antiderivative f x))) (and whole (difference-at-ends whole x from to))))
        (lambda () (integral-in-pieces f x from to))
        (lambda () (known-integral f x from to))))

(defun end-value (f x at side)
  (let ((value (and (not (member at '($inf $minf))) (attempt (maxima-substitute at x f)))))
    (if (and value (number-at value)) value
        (attempted '$limit f x at (if (member at '($inf $minf)) '$minus side)))))
(defun difference-at-ends (whole x from to)
  (let ((a (end-value whole x from '$plus)) (b (end-value whole x to '$minus)))
    (and a b (difference b a))))

; Absolute values, and antiderivatives that jump: piece by piece, between the places where something is zero.
(defun integral-in-pieces (f x from to)
  (let* ((bounds (list from to)) (inner (inner-places f x from to)))
    (when inner
      (let ((all (append (list (car bounds)) inner (cdr bounds))) (sum 0))
        (loop for (a b) on all while b
              do (let* ((piece (without-bars f x (/ (+ (finite-end a -1) (finite-end b 1)) 2))) (whole (known-antiderivative piece x))
                        (value (and whole (difference-at-ends whole x a b))))
                   (if value (setq sum (plus sum value)) (return-from integral-in-pieces nil))))
        sum))))
(defun finite-end (end sign) (if (member end '($inf $minf)) (* sign 1d3) (or (real-at end) 0d0)))

(defun without-bars (f x at)
  (cond ((atom f) f)
        ((is-call f 'mabs)
         (let ((value (with-value (x at) (real-at (cadr f)))))
           (if (and value (< value 0)) (times -1 (cadr f)) (cadr f))))
        (t (simplifya (cons (list (caar f)) (mapcar (lambda (part) (without-bars part x at)) (cdr f))) nil))))

; Exactly known places between the ends where an absolute value or the cosine of half an angle is zero.
(defun inner-places (f x from to)
  (let ((a (finite-end from -1)) (b (finite-end to 1)) (places nil))
    (labels ((gather (inside)
               (dolist (solution (catch 'refused (let ((*notes* nil) (*has-decimals* nil)) (solve-single (list (list '(mequal simp) inside 0)) x))))
                 (when (consp solution)
                   (loop for k from -20 to 20
                         for value = (maxima-substitute k '$%z1 (car solution)) for at = (real-at value)
                         when (and at (< (+ a 1d-9) at (- b 1d-9))) do (pushnew value places :test 'alike1)))))
             (look (e)
               (when (consp e)
                 (when (is-call e 'mabs) (gather (cadr e)))
                 (when (and (is-call e '%sin '%cos) (involves e x)) (gather (plus 1 (call-of '%cos (cadr e)))))
                 (mapc #'look (cdr e)))))
      (look f))
    (sort places '< :key 'real-at)))

; Integrals whose value has a name though the antiderivative has none.
(defun known-integral (f x from to)
  (when (and (eql from 0) (eq to '$inf))
    (let ((rest (plain (attempted '$ratsimp (times f (difference (raised '$%e x) 1))))))
      (cond ((and rest (is-call rest 'mexpt) (eq (cadr rest) x) (is-rational (caddr rest)))
             (times (call-of '%gamma (plus 1 (caddr rest))) (call-of '%zeta (plus 1 (caddr rest)))))
            ((eq rest x) (divided (raised '$%pi 2) 6))))))

; The places where something is divided by zero, or a logarithm or tangent has no value.
(defun poles-between (f x a b)
  (let ((poles nil) (places (remove-if-not (lambda (at) (<= (- a 1d-9) at (+ b 1d-9))) *far-places*)))
    (labels ((gather (e) (when (involves e x) (dolist (zero (real-zeros e x places)) (pushnew zero poles :test 'is-near))))
             (look (e)
               (when (consp e)
                 (cond ((and (is-negative-power e)) (gather (cadr e)))
                       ((is-call e '%log) (gather (cadr e)))
                       ((is-call e '%tan '%sec) (gather (call-of '%cos (cadr e))))
                       ((is-call e '%cot '%csc) (gather (call-of '%sin (cadr e))))
                       ((is-call e 'mabs) (gather (cadr e))))
                 (mapc #'look (cdr e)))))
      (look f))
    (sort (remove-if-not (lambda (p) (< (+ a 1d-9) p (- b 1d-9))) poles) '<)))

; The number, or diverges; and whether it is sure.
(defun number-of-integral (f x from to)
  (let ((a (cond ((eq from '$minf) nil) (t (or (real-at from) (refuse "range")))))
        (b (cond ((eq to '$inf) nil) (t (or (real-at to) (refuse "range"))))))
    (cond ((or (eq from '$inf) (eq to '$minf) (and a b (> a b)))
           (multiple-value-bind (value is-sure) (number-of-integral f x to from)
             (values (if (numberp value) (- value) value) is-sure)))
          (t (let* ((low (or a (min -1d0 (- (or b 0d0) 1)))) (high (or b (max 1d0 (+ (or a 0d0) 1))))
                    (places (append (list low) (poles-between f x low high) (list high))) (sum 0d0) (is-sure t))
               (flet ((gather (value &optional sure)
                        (cond ((eq value 'diverges) (return-from number-of-integral 'diverges))
                              ((null value) (return-from number-of-integral nil)))
                        (incf sum value) (unless sure (setq is-sure nil))))
                 (loop for (p q) on places while q do (multiple-value-call #'gather (piece-of-integral f x p q)))
                 (unless a (multiple-value-call #'gather (tail-of-integral f x low -1)))
                 (unless b (multiple-value-call #'gather (tail-of-integral f x high 1))))
               (values (tidy sum) is-sure))))))

; Near an end the function may grow, but less than 1/distance does.
(defun grows-too-fast (function)
  (let ((sizes (loop for h in '(1d-6 1d-8 1d-10 1d-12) collect (let ((v (funcall function h))) (and v (* h (abs v)))))))
    (and (notany 'null sizes) (> (fourth sizes) 1d-11) (>= (fourth sizes) (* 0.9d0 (first sizes))))))

; Where f has no value at an end, it is written anew for the distance from there: right beside 1 nothing is left of
; the digits of x^2 - 1, but all of those of h^2 + 2 h.
(defun beside-end (f x end)
  (and (null (value-where f x end)) (/= end 0)
       (attempt (plain ($ratsimp (maxima-substitute (plus x (fraction-of end)) x f))))))
(defun piece-of-integral (f x a b)
  (let ((behind-a (beside-end f x a)) (before-b (beside-end f x b)) (close (* 1d-2 (- b a))))
    (labels ((at (point from-a from-b)
               (cond ((and behind-a from-a (< from-a close) (= point (+ a from-a))) (value-where behind-a x from-a))
                     ((and before-b from-b (< from-b close) (= point (- b from-b))) (value-where before-b x (- from-b)))
                     (t (value-where f x point)))))
      (if (or (grows-too-fast (lambda (h) (at (+ a h) h nil))) (grows-too-fast (lambda (h) (at (- b h) nil h))))
          'diverges
          (catch 'no-value (complete-integral #'at a b))))))

; Over many short pieces when one is not enough.
(defun complete-integral (function a b)
  (multiple-value-bind (value is-sure) (integral-over function a b)
    (if (or is-sure (null value)) (values value is-sure)
        (let ((sum 0d0) (all t) (step (/ (- b a) 8)))
          (dotimes (i 8)
            (multiple-value-bind (part part-sure) (integral-over function (+ a (* i step)) (+ a (* (1+ i) step)))
              (unless part (return-from complete-integral nil))
              (incf sum part) (unless part-sure (setq all nil))))
          (values sum (or all (is-near sum value 1d-8)))))))

; To infinity: by 1/t, or in steps whose sums are drawn to their limit where the function swings.
(defun tail-of-integral (f x start sign)
  (flet ((at (point) (with-value (x (* sign point)) (real-at f))))
    (let* ((begin (abs (* sign start)))
           (begin (if (> (* sign start) 0) (* sign start) 1d0))
           (far (loop for p in '(1d3 1.7d4 3.1d5 7.7d6) collect (let ((v (at p))) (and v (* p (abs v)))))))
      (declare (ignorable begin))
      (cond ((some 'null far) (multiple-value-bind (v s) (tail-by-steps #'at begin) (values v s)))
            ((and (> (fourth far) 1d-6) (>= (fourth far) (* 0.9d0 (third far))) (>= (third far) (* 0.9d0 (second far)))
                  (not (swings #'at)))
             'diverges)
            ((swings #'at) (tail-by-steps #'at begin))
            (t (complete-integral (lambda (s from-a from-b) (declare (ignore from-b))
                                    (let* ((u (or from-a s)) (v (at (/ 1 u)))) (and v (/ v u u))))
                                  0d0 (/ 1 begin)))))))
(defun swings (function)
  (let ((changes 0) (former nil))
    (loop for i from 0 to 60 do (let ((v (funcall function (+ 50 (* i 0.7d0)))))
                                  (when (and v former (/= 0 v) (not (eq (plusp v) (plusp former)))) (incf changes))
                                  (when v (setq former v))))
    (> changes 3)))
(defun tail-by-steps (function begin)
  (let ((sums nil) (sum 0d0) (step 3.141592653589793d0))
    (dotimes (i 24)
      (let ((part (integral-over (lambda (p a b) (declare (ignore a b)) (funcall function p)) (+ begin (* i step)) (+ begin (* (1+ i) step)))))
        (unless part (return-from tail-by-steps nil))
        (incf sum part) (push sum sums)))
    (drawn-to-limit (nreverse sums))))

; Wynn's epsilon algorithm. Sure where its last values agree.
(defun drawn-to-limit (sums)
  (let ((below (mapcar (constantly 0d0) (cons 0 sums))) (row sums) (best (car (last sums))) (former nil) (depth 0))
    (loop while (cdr row)
          do (let ((next (loop for (a b) on row for under in (cdr below) while b
                               collect (if (= a b) (return-from drawn-to-limit (values a t)) (+ under (/ 1 (- b a)))))))
               (setq below row row next)
               (incf depth)
               (when (evenp depth)
                 (setq former best best (car (last row)))
                 (when (and former (is-near former best 1d-9)) (return-from drawn-to-limit (values best t))))))
    (values best nil)))

; Letters have values at some points, where the formula and the number have to agree.
(defun integral-with-letters (f x from to)
  (dolist (candidate (integral-candidates f x from to))
    (let ((value (funcall candidate)))
      (when (and value (not (has-noun value '%integrate '%limit '%at)) (agrees-with-number value f x from to))
        (return-from integral-with-letters (simplest value)))))
  (refuse "unsure"))

(defun agrees-with-number (value f x from to)
  (let ((good 0) (bad 0))
    (at-points (remove x (variables-in (make-list-of (list f from to)))) 4
      (lambda ()
        (let ((number (catch 'refused (number-of-integral f x from to))) (at (number-at value)))
          (cond ((not (numberp number)) (when (and at (eq number 'diverges)) (incf bad)))
                ((and at (is-near at number 1d-6)) (incf good))
                (t (incf bad)))))
      t)
    (and (> good 0) (= bad 0))))

(define |NIntegrate| (f range)
  (unless (and (is-list range) (cdddr range)) (refuse "arguments" '|NIntegrate|))
  (setq *has-decimals* t)
  (multiple-value-bind (number is-sure) (number-of-integral f (letter (cadr range)) (caddr range) (cadddr range))
    (cond ((eq number 'diverges) (refuse "diverges")) (is-sure number) (t (refuse "unsure")))))

; Limits.

(define |Limit| (f place &rest options)
  (unless (and (is-call place 'rule 'mequal 'mlist) (cddr place)) (refuse "arguments" '|Limit|))
  (let* ((x (letter (cadr place))) (at (caddr place)) (side (side-of options)))
    (with-options options (limit-at f x at side))))
(know-name '|Direction|)
(defun side-of (options)
  (let ((option (find (variable-of '|Direction|) options :key (lambda (o) (and (consp o) (cadr o))))))
    (cond ((null option) nil)
          ((member (caddr option) '("FromAbove" -1) :test 'equal) '$plus)
          ((member (caddr option) '("FromBelow" 1) :test 'equal) '$minus))))

(defun limit-at (f x at side)
  (cond ((member at '($inf $minf)) (one-limit f x at nil))
        (side (one-limit f x at side))
        (t (let* ((above (is-defined-beside f x at 1)) (below (is-defined-beside f x at -1)))
             (cond ((and above (not below)) (one-limit f x at '$plus))
                   ((and below (not above)) (one-limit f x at '$minus))
                   (t (let ((right (one-limit f x at '$plus)) (left (one-limit f x at '$minus)))
                        (if (or (alike1 left right) (are-same left right)) right (refuse "nolimit")))))))))

(defun place-beside (at side h) (let ((p (real-at at))) (and p (+ p (* side h)))))
; Where it has no number, as where that is too large for one, it may still be defined.
(defun is-defined-beside (f x at side)
  (let ((is-there nil))
    (at-points (remove x (variables-in f)) 3
      (lambda ()
        (let ((p (place-beside at side 1d-3)))
          (when (and p (with-value (x p) (or (real-at f) (null (number-at f))))) (setq is-there t))))
      t)
    is-there))

(defun one-limit (f x at side)
  (let* ((*is-generic* t) (value (plain (if side (attempted '$limit f x at side) (attempted '$limit f x at)))))
    (cond ((or (null value) (has-noun value '%limit)) (setq value (limit-by-series f x at side))))
    (cond ((null value) (refuse "unsure"))
          ((member value '($und $ind $infinity)) (refuse "nolimit"))
          ((is-limit value f x at side) (if (atom value) value (simplest value)))
          (t (refuse "unsure")))))
(defun limit-by-series (f x at side)
  (declare (ignore side))
  (let ((s (attempted '$tlimit f x at))) (and s (not (has-noun s '%limit)) (plain s))))

; The nearer, the closer.
(defun is-limit (value f x at side)
  (let ((good 0) (bad 0) (sign (if (eq side '$minus) -1 1)))
    (at-points (remove x (variables-in (make-list-of (list f at)))) 4
      (lambda ()
        (let* ((target (if (member value '($inf $minf)) value (number-at value)))
               (values (loop for h in '(1d-2 1d-3 1d-4 1d-5)
                             collect (let ((p (case at ($inf (/ 1 h)) ($minf (/ -1 h)) (t (place-beside at sign h)))))
                                       (and p (with-value (x p) (number-at f)))))))
          (cond ((null target))
                ((eq target '$inf) (let ((v (remove nil values))) (when v (if (and (> (realpart (car (last v))) 2) (apply '<= (mapcar 'realpart v))) (incf good) (incf bad)))))
                ((eq target '$minf) (let ((v (remove nil values))) (when v (if (and (< (realpart (car (last v))) -2) (apply '>= (mapcar 'realpart v))) (incf good) (incf bad)))))
                ((some 'null values) nil)
                (t (let ((distances (mapcar (lambda (v) (abs (- v target))) values)))
                     (if (or (< (third distances) (* 1d-3 (max 1d0 (abs target))))
                             (< (fourth distances) (* 0.8d0 (third distances))) )
                         (incf good) (incf bad)))))))
      t)
    (and (> good 0) (= bad 0))))

; Series.

(define |Series| (f range)
  (unless (and (is-list range) (cdddr range)) (refuse "arguments" '|Series|))
  (let* ((x (letter (cadr range))) (at (caddr range)) (order (whole (cadddr range))) (*is-generic* t)
         (series (attempted '$taylor f x at order)) (plain-series (and series (plain series))))
    (unless (and plain-series (is-series plain-series f x at order)) (refuse "unsure"))
    (cons '(written)
          (append (in-rising-powers plain-series (difference x at)) (list (raised (simplifya (list '($order) (difference x at)) nil) (1+ order)))))))
(setf (get '$order 'head) '|O|)
(setf (get '|O| 'operator) '$order)
(defun in-rising-powers (series distance)
  (stable-sort (reverse (if (is-call series 'mplus) (cdr series) (list series))) '< :key (lambda (term) (power-of distance term))))
(defun power-of (base term)
  (cond ((alike1 term base) 1)
        ((is-call term 'mtimes) (reduce '+ (mapcar (lambda (factor) (power-of base factor)) (cdr term))))
        ((and (is-call term 'mexpt) (alike1 (cadr term) base) (is-rational (caddr term))) (fraction-from (caddr term)))
        (t 0)))

(defun is-series (series f x at order)
  (let ((good 0) (bad 0))
    (at-points (remove x (variables-in (make-list-of (list f at)))) 3
      (lambda ()
        (let ((errors (loop for h in '(0.02d0 0.01d0)
                            collect (let ((p (place-beside at 1 h)))
                                      (and p (with-value (x p) (let ((a (number-at f)) (b (number-at series))) (and a b (abs (- a b))))))))))
          (when (notany 'null errors)
            (if (or (< (second errors) 1d-11) (< (second errors) (* (first errors) 1.3d0 (expt 0.5d0 (1+ order))))) (incf good) (incf bad)))))
      t)
    (and (> good 0) (= bad 0))))

(define |Normal| (series)
  (if (is-call series 'mplus 'written)
      (let ((terms (remove-if (lambda (term) (has-noun term '$order)) (cdr series))))
        (if (cdr terms) (cons (car series) terms) (or (car terms) 0)))
      series))

; Sums and products.

(defun iterated (f ranges-and-options one)
  (let ((ranges (remove-if (lambda (r) (is-call r 'rule)) ranges-and-options)))
    (unless ranges (refuse "range"))
    (with-options (remove-if-not (lambda (r) (is-call r 'rule)) ranges-and-options)
      (dolist (range (reverse ranges) f)
        (unless (is-list range) (refuse "range"))
        (let* ((bounds (cddr range)) (from (if (cdr bounds) (car bounds) 1)) (to (if (cdr bounds) (cadr bounds) (car bounds))))
          (unless to (refuse "range"))
          (setq f (funcall one f (letter (cadr range)) from to)))))))

; Of a list, or over a range.
(define |Sum| (f &rest ranges) (if (or ranges (not (is-list f))) (iterated f ranges 'sum-of) (sum-of-all (cdr f))))
(define |Product| (f &rest ranges) (if (or ranges (not (is-list f))) (iterated f ranges 'product-of) (product-of-all (cdr f))))

(defun terms-of (f k from to) (loop for i from from to to collect (plain (maxima-substitute i k f))))

(defun sum-of (f k from to)
  (cond ((and (integerp from) (integerp to) (< (- to from) 5000)) (sum-of-all (terms-of f k from to)))
        ((and (integerp from) (eq to '$inf)) (infinite-sum f k from))
        (t (let ((value (closed-sum f k from to)))
             (if (and value (is-sum value f k from to)) value (refuse "unsure"))))))

(defun closed-sum (f k from to)
  (need "simplify_sum")
  (let* ((*is-generic* t)
         (value (or (let ((v (attempted '$simplify_sum (list '(%sum simp) f k from to)))) (and v (not (has-noun v '%sum)) v))
                    (let (($simpsum t)) (let ((v (attempted '$nusum f k from to))) (and v (not (has-noun v '%sum)) v))))))
    (and value (with-plain-powers (simplest (plain value) :deep t)))))

; (1/q)^n is q^-n, for whole n.
(defun with-plain-powers (e)
  (cond ((atom e) e)
        ((and (is-call e 'mexpt) (is-call (cadr e) 'mexpt) (integerp (caddr (cadr e))))
         (raised (with-plain-powers (cadr (cadr e))) (times (caddr (cadr e)) (caddr e))))
        (t (simplifya (cons (list (caar e)) (mapcar 'with-plain-powers (cdr e))) nil))))

; With numbers for the bounds, term by term.
(defun is-sum (value f k from to &optional (operation '+))
  (let ((good 0) (bad 0) (letters (remove k (variables-in (make-list-of (list f from to))))))
    (dolist (size '(3 4 7))
      (at-points letters 2
        (lambda ()
          (dolist (bound (variables-in (make-list-of (list from to)))) (setf (get bound 'point) (float size 1d0)))
          (let* ((a (real-at from)) (b (real-at to)) (at (number-at value))
                 (terms (and a b (loop for i from (round a) to (round b) collect (with-value (k (float i 1d0)) (number-at f))))))
            (when (and at terms (notany 'null terms)) (if (is-near at (apply operation terms)) (incf good) (incf bad)))))
        t))
    (and (> good 0) (= bad 0))))

(defun infinite-sum (f k from)
  (let ((letters (remove k (variables-in f))))
    (if letters
        (let ((value (or (closed-sum f k from '$inf) (geometric-sum f k from))))
          (if (and value (is-infinite-sum value f k from letters)) value
              (let ((other (geometric-sum f k from)))
                (if (and other (is-infinite-sum other f k from letters)) other (refuse "unsure")))))
        (multiple-value-bind (number is-sure) (number-of-sum f k from)
          (when (eq number 'diverges) (refuse "diverges"))
          (let ((value (closed-sum f k from '$inf)))
            (cond ((and value number (not (has-noun value '%sum)) (number-at value) (is-near (number-at value) number (if is-sure 1d-8 1d-5))) value)
                  ((and number (recognised number is-sure)))
                  (is-sure (note "decimals") (setq *has-decimals* t) number)
                  (t (refuse "unsure"))))))))

(defun recognised (number is-sure)
  (when is-sure
    (dolist (constant (list 1 '$%e '$%pi (raised '$%pi 2) (raised '$%e -1) (call-of '%log 2) (raised '$%pi 4)))
      (let* ((ratio (/ number (number-at constant))) (fraction (fraction-from (fraction-of (/ (fround (* ratio 5040)) 5040)))))
        (when (and (/= fraction 0) (is-near ratio fraction 1d-12)) (return (times (number-of fraction) constant)))))))

; q^k sums up where |q| < 1.
(defun geometric-sum (f k from)
  (let* ((ratio (simplest (plain ($ratsimp (divided (maxima-substitute (plus k 1) k f) f))))))
    (and (freeof k ratio) (simplest (divided (maxima-substitute from k f) (difference 1 ratio))))))
(defun is-infinite-sum (value f k from letters)
  (let ((good 0) (bad 0))
    (at-points letters 12
      (lambda ()
        (multiple-value-bind (number is-sure) (number-of-sum f k from)
          (let ((at (number-at value)))
            (when (and (numberp number) is-sure at) (if (is-near at number 1d-6) (incf good) (incf bad))))))
      t)
    (and (> good 0) (= bad 0))))

(defun number-of-sum (f k from)
  (let* ((term (lambda (i) (with-value (k (float i 1d0)) (real-at f))))
         (far (mapcar (lambda (i) (let ((v (funcall term (+ from i)))) (and v (* (+ from i) (abs v))))) '(1000 1001 10000 10001 100000 100001))))
    (cond ((and (notany 'null far) (> (fifth far) 1d-9)
                (or (>= (/ (fifth far) 100000) (* 0.999d0 (/ (third far) 10000)))
                    (and (>= (fifth far) (* 0.9d0 (third far))) (>= (third far) (* 0.9d0 (first far))) (is-of-one-sign term from))))
           'diverges)
          (t (let ((sum 0d0) (sums nil))
               (loop for i from 0 to 40
                     do (let ((v (funcall term (+ from i)))) (unless v (return-from number-of-sum nil)) (incf sum v) (push sum sums)))
               (if (and (> (length sums) 20) (is-near (first sums) (fourth sums) 1d-15)) (values (first sums) t)
                   (if (is-of-one-sign term from) (slow-sum term from)
                       (drawn-to-limit (nreverse sums)))))))))
(defun is-of-one-sign (term from)
  (let ((signs (loop for i from 50 to 60 collect (let ((v (funcall term (+ from i)))) (and v (plusp v))))))
    (or (every 'identity signs) (notany 'identity signs))))

; Sums of 2^n terms, drawn to their limit after Richardson.
(defun slow-sum (term from)
  (let ((rows nil) (sum 0d0) (i from) (previous nil))
    (loop for level from 3 to 13
          do (loop while (< i (+ from (expt 2 level))) do (let ((v (funcall term i))) (unless v (return-from slow-sum nil)) (incf sum v)) (incf i))
             (when (and previous (is-near sum (car previous) 1d-14)) (return-from slow-sum (values sum t)))
             (let ((row (list sum)) (power 2d0))
               (dolist (former previous) (push (/ (- (* power (car row)) former) (- power 1)) row) (setq power (* power 2)))
               (setq row (nreverse row))
               (when (and previous (> level 7) (is-near (car (last row)) (car (last previous)) 1d-11))
                 (return-from slow-sum (values (car (last row)) t)))
               (setq previous row)
               (push (car (last row)) rows)))
    (if (is-near (first rows) (second rows) 1d-9) (values (first rows) t) (drawn-to-limit (reverse rows)))))

(defun product-of (f k from to)
  (cond ((and (integerp from) (integerp to) (< (- to from) 5000)) (product-of-all (terms-of f k from to)))
        (t (need "simplify_sum")
           (let* ((*is-generic* t)
                  (value (cond ((and (eq f k) (eql from 1)) (call-of 'mfactorial to))
                               (t (let (($simpproduct t)) (attempted '$simplify_product (list '(%product simp) f k from to)))))))
             (if (and value (not (has-noun value '%product)) (is-sum value f k from to '*)) value (refuse "unsure"))))))

; Vector analysis.

(defun letters-of-space (variables) (if (is-list variables) (mapcar 'letter (cdr variables)) (list (letter variables))))
(define |Grad| (f variables) (make-list-of (mapcar (lambda (x) (derivative f x 1)) (letters-of-space variables))))
(define |Div| (f variables)
  (let ((letters (letters-of-space variables)))
    (unless (and (is-list f) (= (length (cdr f)) (length letters))) (refuse "shapes"))
    (sum-of-all (mapcar (lambda (part x) (derivative part x 1)) (cdr f) letters))))
(define |Curl| (f variables)
  (let ((letters (letters-of-space variables)))
    (unless (and (is-list f) (= (length (cdr f)) (length letters)) (<= 2 (length letters) 3)) (refuse "shapes"))
    (flet ((slope (i j) (derivative (nth i (cdr f)) (nth j letters) 1)))
      (if (= (length letters) 2) (difference (slope 1 0) (slope 0 1))
          (make-list-of (list (difference (slope 2 1) (slope 1 2)) (difference (slope 0 2) (slope 2 0)) (difference (slope 1 0) (slope 0 1))))))))
(define |Laplacian| (f variables)
  (simplest (sum-of-all (mapcar (lambda (x) (derivative f x 2)) (letters-of-space variables)))))

; Laplace transforms.

(define |LaplaceTransform| (f time s)
  (let* ((*is-generic* t) (value (attempted '$laplace f (letter time) (letter s))))
    (if (and value (not (has-noun value '%laplace '$laplace))) (simplest value) (refuse "unsure"))))
(define |InverseLaplaceTransform| (f s time)
  (let* ((*is-generic* t) (value (attempted '$ilt f (letter s) (letter time))))
    (if (and value (not (has-noun value '%ilt '$ilt))
             (are-same f (attempted '$laplace value time s) :only-positive t :tolerance 1d-6))
        (simplest value) (refuse "unsure"))))

; The smallest and the largest value: where the derivative is zero, at the ends, and far away.

(define |Minimize| (f variable) (extreme-of f variable 1))
(define |Maximize| (f variable) (extreme-of f variable -1))
(defun extreme-of (f variable sign)
  (let* ((x (letter (if (is-list variable) (cadr variable) variable)))
         (places (let ((outcome (catch 'refused (list 'found (solve-single (list (list '(mequal simp) (derivative f x 1) 0)) x)))))
                   (if (eq (car outcome) 'found) (remove-if-not (lambda (s) (real-at (car s))) (cadr outcome)) (refuse "unsolved"))))
         (found (mapcar (lambda (s) (cons (maxima-substitute (car s) x f) (car s))) places)))
    (when (cdr (variables-in f)) (refuse "unsolved"))
    (let ((best (and found (reduce (lambda (a b) (if (< (* sign (real-at (car b))) (* sign (real-at (car a)))) b a)) found))))
      (flet ((is-beyond (at) (let ((value (value-where f x at))) (and value (< (* sign value) (- (* sign (real-at (car best))) 1d-9))))))
        (unless (and best (notany #'is-beyond '(-1d6 1d6)) (notany #'is-beyond *far-places*) (notany #'is-beyond *close-places*))
          (refuse (if (assoc "found" *notes* :test 'equal) "unsure" "noextreme"))))
      (make-list-of (list (simplest (without-idle-periods (car best))) (make-list-of (list (solution-of x (cdr best)))))))))
